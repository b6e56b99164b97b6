/*
 * Produces the metadata lines for image, video and audio projects. Each function lists the choices
 * for its medium, turns open ones into questions, and closes with the dispatch text for that
 * medium. The prompt variant is bound once per call into a small line writer, so the choices of
 * one medium share the same marker style.
 */
import type { ProjectMetadata } from '../../projects.ts';
import type { PromptVariant } from '../variant.ts';
import { choiceLine, chosen, numberIn, textIn } from './fields.ts';
import { referencePrompt } from './references.ts';
import {
  AUDIO_DISPATCH,
  HYPERFRAMES_NOTE,
  IMAGE_DISPATCH,
  SFX_DISCOVERY,
  VIDEO_DISPATCH,
} from './rules.ts';
import { type VoiceOption, voiceOptionLines } from './voices.ts';

/**
 * The style is optional and never asked for, unlike model and aspect ratio. The empty line before
 * the dispatch text ends the bullet list, so Markdown doesn't read that text as part of the last
 * bullet.
 */
export function imageLines(metadata: ProjectMetadata, variant: PromptVariant): string[] {
  const choice = mediaChoice(variant);
  const style = textIn(metadata.imageStyle);
  return [
    choice('imageModel', chosen(metadata.imageModel), 'which image model to use'),
    choice('aspectRatio', chosen(metadata.imageAspect), '1:1, 16:9, 9:16, 4:3, 3:4'),
    ...(style ? [`- **styleNotes**: ${style}`] : []),
    ...referenceLine(metadata, variant),
    '',
    IMAGE_DISPATCH,
  ];
}

export function videoLines(metadata: ProjectMetadata, variant: PromptVariant): string[] {
  const choice = mediaChoice(variant);
  // The length must be a number: 5 prints "5", while the text "5" is treated as open.
  return [
    choice('videoModel', chosen(metadata.videoModel), 'which video model to use'),
    choice('lengthSeconds', numberIn(metadata.videoLength), '3s / 5s / 10s'),
    choice('aspectRatio', chosen(metadata.videoAspect), '16:9, 9:16, 1:1'),
    ...referenceLine(metadata, variant),
    '',
    VIDEO_DISPATCH,
    ...(metadata.videoModel === 'hyperframes-html' ? [HYPERFRAMES_NOTE] : []),
  ];
}

export function audioLines(
  metadata: ProjectMetadata,
  voices: readonly VoiceOption[] | null | undefined,
  voicesError: string | null | undefined,
  variant: PromptVariant,
): string[] {
  const choice = mediaChoice(variant);
  const { audioKind } = metadata;
  // An empty voice counts as open here, not as chosen. Speech then asks for one, whereas music and
  // sound effects show a voice only when it is set.
  const voice = textIn(metadata.voice);
  return [
    choice('audioKind', chosen(audioKind), 'music / speech / sfx'),
    choice('audioModel', chosen(metadata.audioModel), 'which audio model to use'),
    choice('durationSeconds', numberIn(metadata.audioDuration), 'target duration'),
    ...(voice || audioKind === 'speech'
      ? [choice('voice', voice || undefined, 'voice id / accent / pacing')]
      : []),
    ...voiceOptionLines(metadata, voices, voicesError),
    ...(audioKind === 'sfx' ? [SFX_DISCOVERY] : []),
    '',
    AUDIO_DISPATCH,
  ];
}

/** Programs that read the shared variant know these markers with a plain hyphen. */
function mediaChoice(variant: PromptVariant) {
  // The shared variant writes "(unknown - ask: …)". The hyphen must stay, or a program searching
  // for that exact marker stops finding it.
  const dash = variant === 'shared' ? '-' : '—';
  return (member: string, value: string | undefined, question: string) =>
    choiceLine(member, value, question, dash);
}

function referenceLine(metadata: ProjectMetadata, variant: PromptVariant): string[] {
  // Keeps two cases apart: undefined means there is no title to report and adds no line, while an
  // empty title is written as "untitled" in the shared variant and left out in the others.
  const title = referencePrompt(metadata)?.title;
  if (title) return [`- **referenceTemplate**: ${title}`];
  return variant === 'shared' && title === '' ? ['- **referenceTemplate**: untitled'] : [];
}
