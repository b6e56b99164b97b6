/*
 * Lists the voices of the ElevenLabs account that a project's key belongs to. A call resolves the
 * credentials, looks in a cache held in process memory and asks the provider only when no fresh
 * entry exists. The reply is then turned voice by voice into our own form. Failed requests throw
 * before anything is cached, so the next call asks again.
 */
import { createHash } from 'node:crypto';
import { fetchWithin } from '@vantrel/platform/fetch-within';
import { listOf, recordOf, trimmed } from '@vantrel/platform/records';
import { resolveProviderConfig } from './credentials.ts';
import { findProvider } from './models.ts';

export const ELEVENLABS_DEFAULT_BASE_URL = findProvider('elevenlabs')?.defaultBaseUrl ?? '';
export const ELEVENLABS_DEFAULT_VOICE_LIMIT = 100;
export const ELEVENLABS_MAX_VOICE_LIMIT = 100;
export const ELEVENLABS_VOICE_CACHE_TTL_MS = 10 * 60_000;
const REQUEST_TIMEOUT_MS = 15_000;

export type ElevenLabsVoice = {
  voiceId: string;
  name: string;
  category?: string;
  labels?: Record<string, string>;
  previewUrl?: string;
};

/**
 * Lists are cloned on the way in and on the way out, so callers may change what they get.
 */
const cache = new Map<string, { expiresAt: number; voices: ElevenLabsVoice[] }>();

/** The voices of the user's account, the first page of them. Fails with a message for the user. */
export async function listElevenLabsVoiceOptions(
  projectRoot: string,
  { limit }: { limit?: number | undefined } = {},
): Promise<ElevenLabsVoice[]> {
  const credentials = await resolveProviderConfig(projectRoot, 'elevenlabs');
  const { apiKey } = credentials;
  if (!apiKey) {
    throw new Error(
      'no ElevenLabs API key - configure it in Settings or set VX_ELEVENLABS_API_KEY',
    );
  }
  // Without the slash, both spellings of an address share one cache entry and the path gets no
  // double slash.
  const baseUrl = (credentials.baseUrl || ELEVENLABS_DEFAULT_BASE_URL).replace(/\/$/, '');
  const pageSize = pageSizeFor(limit);
  // The key itself is kept nowhere.
  const account = createHash('sha256').update(apiKey).digest('hex').slice(0, 16);
  // Uses the page size, not the given limit: 100, 250 and no limit share an entry. Another key is
  // another account and gets its own.
  const cacheKey = [projectRoot, baseUrl, pageSize, account].join('\0');
  // Taken before the request, so the ten minutes count from its start.
  const now = Date.now();
  const cached = cache.get(cacheKey);
  if (cached && cached.expiresAt > now) return structuredClone(cached.voices);

  const voices = await fetchVoices(`${baseUrl}/v2/voices?page_size=${pageSize}`, apiKey);
  const expiresAt = now + ELEVENLABS_VOICE_CACHE_TTL_MS;
  cache.set(cacheKey, { expiresAt, voices: structuredClone(voices) });
  return voices;
}

function pageSizeFor(limit: number | undefined): number {
  // NaN and both infinities count as no limit. Otherwise 7.9 gives 7, -1 gives 1 and 250 gives
  // 100.
  if (limit === undefined || !Number.isFinite(limit)) return ELEVENLABS_DEFAULT_VOICE_LIMIT;
  return Math.min(Math.max(Math.floor(limit), 1), ELEVENLABS_MAX_VOICE_LIMIT);
}

async function fetchVoices(url: string, apiKey: string): Promise<ElevenLabsVoice[]> {
  const headers = { 'xi-api-key': apiKey, accept: 'application/json' };
  // A redirect would carry the key along.
  const init: RequestInit = { headers, redirect: 'error' };
  const response = await fetchWithin(url, init, { timeoutMs: REQUEST_TIMEOUT_MS });
  if (!response.ok) {
    throw new Error(`elevenlabs voices ${response.status}: ${response.text().slice(0, 240)}`);
  }
  const voices = listOf(recordOf(response.json())['voices']);
  // flatMap drops the entries for which normalizeVoice gives undefined.
  return voices.flatMap((voice) => normalizeVoice(voice) ?? []);
}

/** A voice as the provider describes it, in our own form; nothing without an id. */
export function normalizeVoice(value: unknown): ElevenLabsVoice | undefined {
  const given = recordOf(value);
  const voiceId = trimmed(given['voice_id']);
  if (!voiceId) return undefined;
  const category = trimmed(given['category']);
  const previewUrl = trimmed(given['preview_url']);
  const labels = Object.entries(recordOf(given['labels'])).flatMap(
    ([key, label]): [string, string][] => {
      const text = trimmed(label);
      return text ? [[key, text]] : [];
    },
  );
  // Optional members are left out when blank, not set to undefined. A voice without a name goes by
  // its id.
  return {
    voiceId,
    name: trimmed(given['name']) || voiceId,
    ...(category && { category }),
    ...(labels.length > 0 && { labels: Object.fromEntries(labels) }),
    ...(previewUrl && { previewUrl }),
  };
}
