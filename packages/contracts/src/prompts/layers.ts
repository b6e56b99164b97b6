import type { ProjectMetadata, ProjectTemplate } from '../projects.ts';
import {
  memoryBlock,
  projectInstructionsBlock,
  skillBlock,
  userInstructionsBlock,
} from './context-blocks.ts';
import { RULE_SEPARATOR } from './markdown.ts';
import { renderMetadataBlock } from './metadata/block.ts';
import type { VoiceOption } from './metadata/voices.ts';
import { API_MODE_OVERRIDE, SKIP_DISCOVERY_BRIEF_OVERRIDE } from './overrides.ts';
import { renderDeckFramework } from './texts/deck-framework.ts';
import { renderDesignerCharter } from './texts/designer-charter.ts';
import { renderDiscoveryDirectives } from './texts/discovery.ts';
import type { PromptVariant } from './variant.ts';

/** What both variants of the prompt are made from. A blank text leaves its block out. */
export type SharedPromptInput = {
  /** "plain": the agent has no tools. */
  streamFormat?: string | null;
  skillBody?: string | null;
  skillName?: string | null;
  skillMode?: string | null;
  designSystemBody?: string | null;
  designSystemTitle?: string | null;
  memoryBody?: string | null;
  userInstructions?: string | null;
  projectInstructions?: string | null;
  metadata?: ProjectMetadata | null;
  template?: Pick<ProjectTemplate, 'name' | 'description' | 'files'> | null;
  /** ElevenLabs voices to choose from, or why they could not be listed. */
  audioVoiceOptions?: readonly VoiceOption[] | null;
  audioVoiceOptionsError?: string | null;
  pluginBlock?: string | null;
  activeStageBlocks?: readonly string[] | null;
};

/** The standing layers, then what the user has taught the system. */
export function openingBlocks(input: SharedPromptInput, variant: PromptVariant): string[] {
  return [
    input.streamFormat === 'plain' ? API_MODE_OVERRIDE + RULE_SEPARATOR : '',
    input.metadata?.skipDiscoveryBrief === true
      ? SKIP_DISCOVERY_BRIEF_OVERRIDE + RULE_SEPARATOR
      : '',
    renderDiscoveryDirectives(variant),
    `${RULE_SEPARATOR}# Identity and workflow charter (background)\n\n`,
    renderDesignerCharter(variant),
    memoryBlock(input.memoryBody),
    userInstructionsBlock(input.userInstructions),
    projectInstructionsBlock(input.projectInstructions),
  ];
}

/** The work at hand: skill, plugin, the project's choices and, for slides, the deck framework. */
export function taskBlocks(input: SharedPromptInput, variant: PromptVariant): string[] {
  return [
    skillBlock(input.skillBody, input.skillName, variant),
    ...[input.pluginBlock, ...(input.activeStageBlocks ?? [])].map((block) =>
      block?.trim() ? block : '',
    ),
    renderMetadataBlock(
      input.metadata,
      input.template,
      input.audioVoiceOptions,
      input.audioVoiceOptionsError,
      variant,
    ),
    deckBlock(input, variant),
  ];
}

const MEDIA_SURFACES: readonly unknown[] = ['image', 'video', 'audio'];

export function isMediaRun({ skillMode, metadata }: SharedPromptInput): boolean {
  return MEDIA_SURFACES.includes(skillMode) || MEDIA_SURFACES.includes(metadata?.kind);
}

/** The contract opens with a rule. Directly under a text line, Markdown would make that line a heading. */
export function mediaBlock(input: SharedPromptInput, contract: string): string {
  return isMediaRun(input) ? `\n${contract}` : '';
}

function deckBlock(input: SharedPromptInput, variant: PromptVariant): string {
  const { skillMode, metadata } = input;
  const skillBringsSeed = input.skillBody?.includes('assets/template.html') ?? false;
  if (skillBringsSeed) return '';
  if (skillMode === 'deck' || metadata?.kind === 'deck') {
    return RULE_SEPARATOR + renderDeckFramework(variant);
  }
  const freeForm = !skillMode && (!metadata || metadata.kind === 'other');
  return freeForm ? `${RULE_SEPARATOR}${IF_THIS_IS_A_DECK}\n\n${renderDeckFramework(variant)}` : '';
}

const IF_THIS_IS_A_DECK = `## If this brief is a slide deck / keynote / presentation

The user did not pick the "Slide deck" surface, but the request may still call for one. **Follow the framework below if, and only if, the brief reads as slides, keynote, presentation, deck, PPT or 讲解 (a walkthrough talk).** Otherwise ignore this whole section and write the free-form output you would have written anyway.`;
