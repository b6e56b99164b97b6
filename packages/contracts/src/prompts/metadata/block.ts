/*
 * Turns a project's free-form metadata into the prompt section that lists what the user chose and
 * what the agent must still ask. The kind selects which groups of lines appear; each group reads
 * its members through the typed readers, so a value of the wrong type becomes a question or no
 * line. Short choices come first, and long reference material follows at the end. The pieces are
 * flat arrays of lines joined once, so a group that doesn't apply contributes an empty array and
 * no blank line.
 */
import type { ProjectMetadata, ProjectTemplate } from '../../projects.ts';
import type { PromptVariant } from '../variant.ts';
import { choiceLine, chosen, flagIn, textIn, textsIn } from './fields.ts';
import { audioLines, imageLines, videoLines } from './media.ts';
import { mentionedPluginLines, referencePromptLines, templateLines } from './references.ts';
import {
  CROSS_PLATFORM_RULE,
  LANDING_PAGE_RULE,
  LIVE_ARTIFACT_RULES,
  OS_WIDGETS_RULE,
  PRODUCT_RULES,
  RESPONSIVE_CONTRACT,
} from './rules.ts';
import type { VoiceOption } from './voices.ts';

/**
 * The choices made when the project was created, each open one as a question to ask.
 * Nothing has checked the record: members of an unexpected type count as absent.
 */
export function renderMetadataBlock(
  metadata: ProjectMetadata | null | undefined,
  template?: Pick<ProjectTemplate, 'name' | 'description' | 'files'> | null,
  voices?: readonly VoiceOption[] | null,
  voicesError?: string | null,
  variant: PromptVariant = 'daemon',
): string {
  // Only a missing record gives an empty block. An empty record still renders the heading and asks
  // for the kind.
  if (!metadata) return '';
  const { kind } = metadata;
  const inspirations = textsIn(metadata.inspirationDesignSystemIds);
  // The leading newlines set the section apart from whatever precedes it in the prompt.
  return [
    '\n\n## Project metadata',
    'These are the structured choices that the user made, or skipped, when creating the project. Known fields are authoritative. For any field marked "(unknown — ask)", include a matching question in your turn-1 discovery form.',
    '',
    choiceLine('kind', textIn(kind) || undefined, 'what should I make?'),
    ...productLines(metadata),
    ...(kind === 'prototype'
      ? [choiceLine('fidelity', chosen(metadata.fidelity), 'wireframe vs high-fidelity')]
      : []),
    ...(kind === 'deck'
      ? [choiceLine('speakerNotes', flagIn(metadata.speakerNotes), 'include speaker notes?')]
      : []),
    ...(kind === 'template' ? templateChoiceLines(metadata) : []),
    ...(kind === 'image' ? imageLines(metadata, variant) : []),
    ...(kind === 'video' ? videoLines(metadata, variant) : []),
    ...(kind === 'audio' ? audioLines(metadata, voices, voicesError, variant) : []),
    ...(inspirations.length > 0
      ? [
          `- **inspirationDesignSystemIds**: ${inspirations.join(', ')} — the user picked these systems as additional inspiration beside the primary one. Borrow palette accents, typographic personality or component patterns from them, but never replace the primary system's tokens.`,
        ]
      : []),
    ...mentionedPluginLines(metadata.contextPlugins),
    ...(kind === 'image' || kind === 'video' ? referencePromptLines(metadata) : []),
    ...(kind === 'template' ? templateLines(template) : []),
  ].join('\n');
}

/**
 * Typed as unknown so that includes accepts the unchecked kind without a cast.
 */
const PRODUCT_KINDS: readonly unknown[] = ['prototype', 'template', 'other'];

/**
 * Runs for every kind. A deck without a platform gets no platform line, while a prototype without
 * one gets the question; a platform that is set is shown for either.
 */
function productLines(metadata: ProjectMetadata): string[] {
  const isProduct = PRODUCT_KINDS.includes(metadata.kind);
  const platform = textIn(metadata.platform);
  const targets = textsIn(metadata.platformTargets);
  // Platform and targets are tested together for "responsive", so the contract appears once even
  // when both name it. Platform "responsive" with targets ["iOS", "Android"] brings the contract
  // and the cross-platform rule.
  return [
    ...(platform || isProduct
      ? [choiceLine('platform', platform || undefined, PLATFORM_QUESTION)]
      : []),
    ...(targets.length > 0 ? [`- **platformTargets**: ${targets.join(', ')}`] : []),
    ...([platform, ...targets].includes('responsive') ? [RESPONSIVE_CONTRACT] : []),
    ...(targets.length > 1 ? [CROSS_PLATFORM_RULE] : []),
    ...(isProduct ? PRODUCT_RULES : []),
    ...(metadata.includeLandingPage ? [LANDING_PAGE_RULE] : []),
    ...(metadata.includeOsWidgets ? [OS_WIDGETS_RULE] : []),
    ...(metadata.intent === 'live-artifact' ? LIVE_ARTIFACT_RULES : []),
  ];
}

const PLATFORM_QUESTION =
  'responsive web, desktop web, iOS app, Android app, tablet app, or desktop app?';

/**
 * Animations set to false is an answer and prints "false"; only a value that is no boolean becomes
 * a question. A missing label is simply left out, since nothing needs to be asked about it.
 */
function templateChoiceLines(metadata: ProjectMetadata): string[] {
  const label = textIn(metadata.templateLabel);
  return [
    choiceLine('animations', flagIn(metadata.animations), 'include motion/animations?'),
    ...(label ? [`- **template**: ${label}`] : []),
  ];
}
