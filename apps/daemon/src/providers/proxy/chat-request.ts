import { isRecord, recordOf, recordsOf, textOf, trimmed } from '@vantrel/platform/records';

/** One chat completion that the user interface asks of a provider. */
export interface ProxyChat {
  baseUrl: string;
  apiKey: string;
  /** For Azure the deployment's name. */
  model: string;
  systemPrompt: string | undefined;
  /** Passed on as they came. */
  messages: Record<string, unknown>[];
  maxTokens: number | undefined;
  apiVersion: string | undefined;
}

/** Reads a request's body; none when a required member is missing. */
export function readProxyChat(body: unknown, defaultBaseUrl?: string): ProxyChat | undefined {
  const given = recordOf(body);
  const baseUrl = textOf(given['baseUrl']) ?? defaultBaseUrl;
  const apiKey = textOf(given['apiKey']);
  const model = textOf(given['model']);
  if (!baseUrl || !apiKey || !model) return undefined;
  const { maxTokens } = given;
  return {
    baseUrl,
    apiKey,
    model,
    systemPrompt: textOf(given['systemPrompt']),
    messages: recordsOf(given['messages']),
    maxTokens: typeof maxTokens === 'number' && maxTokens > 0 ? maxTokens : undefined,
    apiVersion: textOf(given['apiVersion']),
  };
}

/** Plugin runs need their snapshot pinned, which only a run of the daemon does. */
export function rejectProxyPluginContext(body: unknown): boolean {
  return (
    isRecord(body) &&
    [body['pluginId'], body['appliedPluginSnapshotId']].some((id) => trimmed(id) !== '')
  );
}
