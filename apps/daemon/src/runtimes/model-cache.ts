import { isRecord } from '@vantrel/platform/records';
import type { AgentDef } from './types.ts';

/** Agent id → model ids of its most recent detection. */
export const liveModelCache = new Map<string, ReadonlySet<string>>();

/** Agent id → command-line features that its help output listed. */
export const agentCapabilities = new Map<string, Readonly<Record<string, boolean>>>();

/** Replaces the agent's live model ids; anything but a list changes nothing. */
export function rememberLiveModels(agentId: string, models: unknown): void {
  if (!Array.isArray(models)) return;
  const ids = models.flatMap((model: unknown) =>
    isRecord(model) && typeof model['id'] === 'string' ? [model['id']] : [],
  );
  liveModelCache.set(agentId, new Set(ids));
}

export function isKnownModel(def: AgentDef, modelId: string | null | undefined): boolean {
  if (!modelId) return false;
  if (liveModelCache.get(def.id)?.has(modelId)) return true;
  return def.fallbackModels?.some((option) => option.id === modelId) ?? false;
}

/** The model id a user typed, trimmed, or null when it can't be one. */
export function sanitizeCustomModel(id: unknown): string | null {
  if (typeof id !== 'string') return null;
  const trimmed = id.trim();
  return /^[A-Za-z0-9][A-Za-z0-9._/:@-]{0,199}$/.test(trimmed) ? trimmed : null;
}

/** The model a run may use: a known id as it stands, else a sound custom one, else none. */
export function chooseModel(def: AgentDef, requested: unknown): string | null {
  if (typeof requested !== 'string') return null;
  return isKnownModel(def, requested) ? requested : sanitizeCustomModel(requested);
}

/** The reasoning level a run may use: one that the agent offers, else none. */
export function chooseReasoning(def: AgentDef, requested: unknown): string | null {
  return def.reasoningOptions?.find((option) => option.id === requested)?.id ?? null;
}
