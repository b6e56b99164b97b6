/*
 * Decides what the prompt says about ElevenLabs voices: a form to choose from, a sentence about a
 * failed lookup, or nothing. `voiceOptionLines` tries the form first, and turns to the error only
 * when the project needs no voice or the list is missing or empty. The form pairs a readable label
 * with the voice id, so the answer can go to `--voice` as it is. Of the error text, at most a
 * three-digit code is copied.
 */
import type { ProjectMetadata } from '../../projects.ts';

/** A voice as the ElevenLabs listing gives it. */
export type VoiceOption = {
  voiceId: string;
  name: string;
  category?: string;
  labels?: Readonly<Record<string, unknown>>;
};

const ELEVENLABS_VOICE_PROMPT_OPTION_LIMIT = 100;
const ELEVENLABS_VOICE_OPTIONS_PROMPT_PREFIX = 'ElevenLabs voice list could not be loaded';

/**
 * The numeric keys are strings at run time, so the digits that the pattern captures look them up
 * directly.
 */
const PROMPT_SAFE_HTTP_STATUS_LABELS: Readonly<Record<string, string>> = {
  400: 'Bad Request',
  401: 'Unauthorized',
  403: 'Forbidden',
  404: 'Not Found',
  429: 'Too Many Requests',
  500: 'Internal Server Error',
  502: 'Bad Gateway',
  503: 'Service Unavailable',
  504: 'Gateway Timeout',
};

/** The voice picker, or why there is none, for a speech project that has no voice yet. */
export function voiceOptionLines(
  metadata: ProjectMetadata,
  voices: readonly VoiceOption[] | null | undefined,
  lookupError: string | null | undefined,
): string[] {
  // A usable list wins over an error that came with it.
  if (voices && shouldRenderElevenLabsVoiceOptions(metadata, voices)) return voicePicker(voices);
  const problem = formatElevenLabsVoiceOptionsErrorForPrompt(lookupError);
  return problem ? [`- **ElevenLabs voice options**: ${problem}`] : [];
}

export function shouldRenderElevenLabsVoiceOptions(
  metadata: ProjectMetadata,
  voices: readonly VoiceOption[],
): boolean {
  return needsElevenLabsVoice(metadata) && voices.length > 0;
}

/**
 * An empty string counts as no voice, like a missing one.
 */
export function needsElevenLabsVoice(metadata: ProjectMetadata): boolean {
  return (
    metadata.kind === 'audio' &&
    metadata.audioKind === 'speech' &&
    metadata.audioModel === 'elevenlabs-v3' &&
    !metadata.voice
  );
}

function voicePicker(voices: readonly VoiceOption[]): string[] {
  // The notice compares with the same limit that cuts the options: 100 voices bring no notice, 101
  // do.
  const limit = ELEVENLABS_VOICE_PROMPT_OPTION_LIMIT;
  return [
    '- **ElevenLabs voice options**: ask the user to choose from a drop-down select whose visible labels are voice descriptions, by presenting the form below unchanged. The selected value must be the exact `voice_id` passed to `--voice`. Never ask the user to type an id.',
    ...(voices.length > limit
      ? [
          `- **ElevenLabs voice options**: showing the first ${limit} of ${voices.length} available voices.`,
        ]
      : []),
    '',
    '<question-form id="elevenlabs-voice" title="Choose an ElevenLabs voice">',
    JSON.stringify(renderElevenLabsVoiceQuestionForm(voices), null, 2),
    '</question-form>',
  ];
}

/**
 * The label is for the eye only; `value` carries the id that the renderer expects.
 */
export function renderElevenLabsVoiceQuestionForm(voices: readonly VoiceOption[]) {
  return {
    description:
      'Pick a voice by description. The selected answer will be the exact voice_id passed to the renderer.',
    questions: [
      {
        id: 'voice',
        label: 'Voice',
        type: 'select',
        required: true,
        placeholder: 'Choose a voice',
        help: 'Select a voice description; the answer submits the matching Voice ID.',
        options: voices.slice(0, ELEVENLABS_VOICE_PROMPT_OPTION_LIMIT).map((voice) => ({
          label: formatElevenLabsVoiceLabel(voice),
          value: voice.voiceId,
        })),
      },
    ],
    submitLabel: 'Use voice',
  };
}

export function formatElevenLabsVoiceLabel({ name, category, labels }: VoiceOption): string {
  // Label values are of unknown type, so anything but a non-blank string is skipped. The traits
  // keep the order of the object's keys.
  const traits = Object.values(labels ?? {}).flatMap((label) =>
    typeof label === 'string' && label.trim() ? [label.trim()] : [],
  );
  // `||` rather than `??`, because joining no traits gives an empty string, which must fall
  // through to the category. A blank category leaves the bare name.
  const description = traits.join(' · ') || category?.trim();
  return description ? `${name} — ${description}` : name;
}

/** The provider's own words never reach the prompt: at most a status code and its standard label do. */
export function formatElevenLabsVoiceOptionsErrorForPrompt(
  error: string | null | undefined,
): string | undefined {
  const text = normalizePromptText(error ?? '');
  if (!text) return undefined;
  // Tested before the status search, since a missing key calls for other advice than a retry.
  if (/no ElevenLabs API key/i.test(text)) {
    return `${ELEVENLABS_VOICE_OPTIONS_PROMPT_PREFIX} because the ElevenLabs API key is missing. Tell the user to configure it in Settings or paste a voice id manually.`;
  }
  // Takes a code in parentheses, with or without words after it, or a number of three digits
  // standing alone. "failed (418 teapot)" fills the first group, "voices 503: ..." the second.
  const match = text.match(/\((\d{3})(?:\s+[^)]+)?\)|\b(\d{3})\b/);
  const code = match?.[1] ?? match?.[2];
  const label = code && PROMPT_SAFE_HTTP_STATUS_LABELS[code];
  // Gives " (503 Service Unavailable)" for a listed code, " (418)" for an unlisted one, and
  // nothing without a code.
  const status = code ? ` (${label ? `${code} ${label}` : code})` : '';
  return `${ELEVENLABS_VOICE_OPTIONS_PROMPT_PREFIX}${status}. Tell the user to retry the lookup or paste a voice id manually.`;
}

function normalizePromptText(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}
