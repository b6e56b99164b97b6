/*
 * Static catalogue of media providers and of the image, video and audio models they serve, with
 * lookups over it. The provider list comes first because the type of provider ids is derived from
 * it, and the model rows are checked against that type. Compact rows become model objects once,
 * when the module loads. The lookups then either search by id or pick the table for a surface.
 * They hand out the shared objects themselves, so a caller that changes one changes it for the
 * whole process.
 */
import { ENDPOINTS } from '@vantrel/platform/endpoints';

export interface MediaProvider {
  id: string;
  label: string;
  hint: string;
  /** False marks a provider that is only listed. */
  integrated: boolean;
  /**
   * Some of these end in a version path, such as /v1 or /api/v3, and others are a bare host. Code
   * that builds a request has to know which it gets: the voice list adds /v2/voices to the bare
   * ElevenLabs address. Providers without a preset address leave it out.
   */
  defaultBaseUrl?: string;
  /**
   * In the list below this flag and the next are written just once, as false, for hyperframes.
   * Compare them with false: a truthiness test cannot tell that entry from those that leave them
   * out.
   */
  credentialsRequired?: boolean;
  settingsVisible?: boolean;
  /** Whether users may name a model of their own. */
  supportsCustomModel?: boolean;
  /** Where users get a key. */
  docsUrl?: string;
}

export interface MediaModel {
  /**
   * Has to be unique across the image, video and audio tables, since findMediaModel searches them
   * together and stops at the first match.
   */
  id: string;
  /**
   * Can differ from the id: doubao-seedream-3-0-t2i-250415 is shown as seedream-3.0. Lookups go by
   * id.
   */
  label: string;
  hint: string;
  provider: ProviderId;
  caps: readonly string[];
  /**
   * Absent on the other models rather than false.
   */
  default?: true;
}

/** In the order of the settings. */
const PROVIDERS = [
  {
    id: 'openai',
    label: 'OpenAI',
    hint: 'gpt-image-2 / dall-e-3',
    integrated: true,
    defaultBaseUrl: `${ENDPOINTS.openaiApi}/v1`,
  },
  {
    id: 'volcengine',
    label: 'Volcengine Ark (Doubao)',
    hint: 'Seedance 2.0 / Seedream',
    integrated: true,
    defaultBaseUrl: `${ENDPOINTS.volcengineArkApi}/api/v3`,
  },
  {
    id: 'grok',
    label: 'xAI Grok Imagine',
    hint: 'grok-imagine — image + video with native audio',
    integrated: true,
    defaultBaseUrl: `${ENDPOINTS.xaiApi}/v1`,
  },
  {
    id: 'hyperframes',
    label: 'HyperFrames',
    hint: 'Local HTML -> MP4 renderer',
    integrated: true,
    credentialsRequired: false,
    settingsVisible: false,
  },
  {
    id: 'nanobanana',
    label: 'Nano Banana',
    hint: 'Google official by default; custom gateway configurable',
    integrated: true,
    defaultBaseUrl: ENDPOINTS.geminiApi,
    supportsCustomModel: true,
  },
  {
    id: 'bfl',
    label: 'Black Forest Labs',
    hint: 'FLUX 1.1 Pro / FLUX Pro / Dev',
    integrated: false,
    defaultBaseUrl: ENDPOINTS.blackForestLabsApi,
  },
  {
    id: 'fal',
    label: 'Fal',
    hint: 'Sora / Seedance / Veo / FLUX',
    integrated: false,
    defaultBaseUrl: ENDPOINTS.falRun,
  },
  {
    id: 'replicate',
    label: 'Replicate',
    hint: 'FLUX / SDXL / Ideogram',
    integrated: false,
    defaultBaseUrl: `${ENDPOINTS.replicateApi}/v1`,
  },
  {
    id: 'google',
    label: 'Google AI / Vertex',
    hint: 'Imagen 4 / Veo 3 / Lyria',
    integrated: false,
  },
  { id: 'kling', label: 'Kuaishou Kling', hint: 'Kling 1.6 / 2.0 video', integrated: false },
  { id: 'midjourney', label: 'Midjourney (proxy)', hint: 'midjourney-v7', integrated: false },
  {
    id: 'minimax',
    label: 'MiniMax',
    hint: 'TTS / video-01',
    integrated: true,
    defaultBaseUrl: `${ENDPOINTS.minimaxApi}/v1`,
  },
  { id: 'suno', label: 'Suno', hint: 'Music generation', integrated: false },
  { id: 'udio', label: 'Udio', hint: 'Music generation', integrated: false },
  {
    id: 'elevenlabs',
    label: 'ElevenLabs',
    hint: 'Voice / SFX',
    integrated: true,
    defaultBaseUrl: ENDPOINTS.elevenLabsApi,
    docsUrl: 'https://elevenlabs.io/app/settings/api-keys',
  },
  {
    id: 'fishaudio',
    label: 'FishAudio',
    hint: 'Speech / voice clone',
    integrated: true,
    defaultBaseUrl: ENDPOINTS.fishAudioApi,
  },
  {
    id: 'senseaudio',
    label: 'SenseAudio',
    hint: 'TTS · 70+ system voices · clone',
    integrated: true,
    defaultBaseUrl: ENDPOINTS.senseAudioApi,
    docsUrl: 'https://senseaudio.cn/docs',
  },
  {
    id: 'tavily',
    label: 'Tavily Search',
    hint: 'Agent-callable web research',
    integrated: true,
    defaultBaseUrl: ENDPOINTS.tavilyApi,
  },
  {
    id: 'stub',
    label: 'Stub (placeholder)',
    hint: 'Deterministic local placeholder bytes',
    integrated: true,
  },
] as const satisfies readonly MediaProvider[];

/**
 * A union of the literal ids, which exists because of "as const". "satisfies" checks the shape of
 * the entries without widening them; a type annotation on PROVIDERS would turn this into plain
 * string, and a misspelt provider in a model row would compile.
 */
export type ProviderId = (typeof PROVIDERS)[number]['id'];
/**
 * The same array under a wider type. In the literal type an entry lacks the optional members it
 * doesn't set, so reading docsUrl from an arbitrary entry would not compile there.
 */
export const MEDIA_PROVIDERS: readonly (MediaProvider & { id: ProviderId })[] = PROVIDERS;

/**
 * The last element holds the capabilities in one string with single spaces between them.
 */
type ModelRow = [id: string, label: string, hint: string, provider: ProviderId, caps: string];

/** The first model of a table is its default. */
function modelTable(rows: readonly ModelRow[]): readonly MediaModel[] {
  // For the first image row, "t2i i2i inpaint" becomes ['t2i', 'i2i', 'inpaint'] and index 0 adds
  // default: true. From index 1 on, false is spread, which adds no key. A doubled space in a row
  // would yield an empty capability.
  return rows.map(([id, label, hint, provider, caps], index) => ({
    id,
    label,
    hint,
    provider,
    caps: caps.split(' '),
    ...(index === 0 && { default: true }),
  }));
}

/**
 * Row order matters: putting a new model on top makes it the default for images. The table also
 * holds models of providers that are not integrated, such as the flux rows of bfl, and nothing
 * here filters them out.
 */
export const IMAGE_MODELS = modelTable([
  ['gpt-image-2', 'gpt-image-2', 'OpenAI · 4K, native multimodal', 'openai', 't2i i2i inpaint'],
  [
    'gpt-image-1.5',
    'gpt-image-1.5',
    'OpenAI · 4× faster than gpt-image-1',
    'openai',
    't2i i2i inpaint',
  ],
  ['gpt-image-1', 'gpt-image-1', 'OpenAI · ChatGPT native', 'openai', 't2i i2i inpaint'],
  ['gpt-image-1-mini', 'gpt-image-1-mini', 'OpenAI · low-cost variant', 'openai', 't2i i2i'],
  ['dall-e-3', 'dall-e-3', 'OpenAI · classic', 'openai', 't2i'],
  ['dall-e-2', 'dall-e-2', 'OpenAI · legacy', 'openai', 't2i'],
  [
    'doubao-seedream-3-0-t2i-250415',
    'seedream-3.0',
    'ByteDance · Doubao image',
    'volcengine',
    't2i',
  ],
  ['doubao-seededit-3-0-i2i-250628', 'seededit-3.0', 'ByteDance · image edit', 'volcengine', 'i2i'],
  ['grok-imagine-image', 'grok-imagine-image', 'xAI · 2K text-to-image', 'grok', 't2i'],
  [
    'gemini-3.1-flash-image-preview',
    'nano-banana-2',
    'Nano Banana · text-to-image',
    'nanobanana',
    't2i',
  ],
  ['flux-1.1-pro', 'flux-1.1-pro', 'BFL · flagship', 'bfl', 't2i i2i'],
  ['flux-pro', 'flux-pro', 'BFL', 'bfl', 't2i'],
  ['flux-dev', 'flux-dev', 'BFL · open weights', 'bfl', 't2i'],
  ['flux-schnell', 'flux-schnell', 'BFL · fast', 'bfl', 't2i'],
  ['flux-kontext-pro', 'flux-kontext-pro', 'BFL · in-context edits', 'bfl', 't2i i2i'],
  ['imagen-4', 'imagen-4', 'Google · latest', 'google', 't2i'],
  ['imagen-3', 'imagen-3', 'Google', 'google', 't2i'],
  [
    'gemini-3-pro-image-preview',
    'gemini-3-pro-image',
    'Google · Nano Banana Pro',
    'google',
    't2i i2i',
  ],
  ['ideogram-v2', 'ideogram-v2', 'Replicate · typography', 'replicate', 't2i'],
  ['sdxl', 'stable-diffusion-xl', 'Replicate · SDXL', 'replicate', 't2i'],
  ['sd-3.5', 'stable-diffusion-3.5', 'Fal · SD 3.5', 'fal', 't2i'],
  ['midjourney-v7', 'midjourney-v7', 'Midjourney · via proxy', 'midjourney', 't2i'],
]);

/**
 * The provider column names who serves the model, not who made it: sora-2 is an OpenAI model but
 * belongs to fal. The default here is doubao-seedance-2-0-260128.
 */
export const VIDEO_MODELS = modelTable([
  [
    'doubao-seedance-2-0-260128',
    'seedance-2.0',
    'ByteDance · t2v + i2v + audio',
    'volcengine',
    't2v i2v audio',
  ],
  [
    'doubao-seedance-2-0-fast-260128',
    'seedance-2.0-fast',
    'ByteDance · faster, cheaper',
    'volcengine',
    't2v i2v audio',
  ],
  [
    'doubao-seedance-1-0-pro-250528',
    'seedance-1.0-pro',
    'ByteDance · 1.0',
    'volcengine',
    't2v i2v',
  ],
  [
    'doubao-seedance-1-0-lite-i2v-250428',
    'seedance-1.0-lite-i2v',
    'ByteDance · image-to-video',
    'volcengine',
    'i2v',
  ],
  [
    'doubao-seedance-1-0-lite-t2v-250428',
    'seedance-1.0-lite-t2v',
    'ByteDance · text-to-video',
    'volcengine',
    't2v',
  ],
  [
    'grok-imagine-video',
    'grok-imagine-video',
    'xAI · 720p t2v + i2v + native audio',
    'grok',
    't2v i2v audio',
  ],
  ['kling-2.0', 'kling-2.0', 'Kuaishou · latest', 'kling', 't2v i2v'],
  ['kling-1.6', 'kling-1.6', 'Kuaishou', 'kling', 't2v i2v'],
  ['kling-1.5', 'kling-1.5', 'Kuaishou', 'kling', 't2v i2v'],
  ['veo-3', 'veo-3', 'Google · sound-on', 'google', 't2v audio'],
  ['veo-2', 'veo-2', 'Google', 'google', 't2v'],
  ['sora-2', 'sora-2', 'OpenAI · via Fal', 'fal', 't2v'],
  ['sora-2-pro', 'sora-2-pro', 'OpenAI · via Fal', 'fal', 't2v'],
  ['minimax-video-01', 'video-01', 'MiniMax · Hailuo', 'minimax', 't2v i2v'],
  [
    'hyperframes-html',
    'hyperframes-html',
    'HyperFrames · local HTML renderer',
    'hyperframes',
    't2v',
  ],
]);

/**
 * A separate table for each kind, so there are three defaults: suno-v5, minimax-tts and
 * elevenlabs-sfx. The table decides where a model is offered, not its capabilities: audiocraft can
 * do music too, but is listed under sfx alone.
 */
export const AUDIO_MODELS_BY_KIND = {
  music: modelTable([
    ['suno-v5', 'suno-v5', 'Suno · default', 'suno', 'music'],
    ['suno-v4-5', 'suno-v4.5', 'Suno', 'suno', 'music'],
    ['udio-v2', 'udio-v2', 'Udio', 'udio', 'music'],
    ['lyria-2', 'lyria-2', 'Google', 'google', 'music'],
  ]),
  speech: modelTable([
    ['minimax-tts', 'minimax-tts', 'MiniMax', 'minimax', 'tts'],
    ['fish-speech-2', 'fish-speech-2', 'FishAudio', 'fishaudio', 'tts voice-clone'],
    ['elevenlabs-v3', 'elevenlabs-v3', 'ElevenLabs', 'elevenlabs', 'tts voice-clone'],
    ['senseaudio-tts', 'senseaudio-tts', 'SenseAudio', 'senseaudio', 'tts voice-clone'],
    ['doubao-tts', 'doubao-tts', 'Volcengine', 'volcengine', 'tts'],
    ['gpt-4o-mini-tts', 'gpt-4o-mini-tts', 'OpenAI', 'openai', 'tts'],
  ]),
  sfx: modelTable([
    ['elevenlabs-sfx', 'elevenlabs-sfx', 'ElevenLabs SFX', 'elevenlabs', 'sfx'],
    ['audiocraft', 'audiocraft', 'Meta · open', 'replicate', 'sfx music'],
  ]),
};

/**
 * Declared as plain strings, not literals, so that includes() accepts a string of unknown origin.
 * The two number lists below are widened for the same reason to number. Readonly holds for the
 * compiler only.
 */
export const MEDIA_ASPECTS: readonly string[] = ['1:1', '16:9', '9:16', '4:3', '3:4'];
export const VIDEO_LENGTHS_SEC: readonly number[] = [3, 5, 8, 10, 15, 30];
export const AUDIO_DURATIONS_SEC: readonly number[] = [5, 10, 15, 30, 60, 120];

/**
 * Matches the id exactly, so the label nano-banana-2 finds nothing while
 * gemini-3.1-flash-image-preview does. Gives undefined for an unknown id.
 */
export function findMediaModel(id: string): MediaModel | undefined {
  const { music, speech, sfx } = AUDIO_MODELS_BY_KIND;
  // flat() builds a new array on each call, but the models in it are the shared objects.
  return [IMAGE_MODELS, VIDEO_MODELS, music, speech, sfx].flat().find((model) => model.id === id);
}

/**
 * Finds providers that are not integrated as well; a caller that wants to send requests has to
 * check the flag itself.
 */
export function findProvider(id: string): MediaProvider | undefined {
  return MEDIA_PROVIDERS.find((provider) => provider.id === id);
}

/** Audio of an unknown kind is music. */
export function modelsForSurface(surface: string, audioKind?: string): readonly MediaModel[] {
  switch (surface) {
    case 'image':
      return IMAGE_MODELS;
    case 'video':
      return VIDEO_MODELS;
    case 'audio':
      // The two comparisons narrow the string to a key of the tables. Indexing with the raw string
      // would not compile, and an unknown or missing kind would give undefined instead of the
      // music table.
      return audioKind === 'speech' || audioKind === 'sfx'
        ? AUDIO_MODELS_BY_KIND[audioKind]
        : AUDIO_MODELS_BY_KIND.music;
    default:
      // An unknown surface is no error; the caller gets a list without models.
      return [];
  }
}
