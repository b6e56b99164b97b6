/*
 * Defines a configured MCP server and makes such entries out of unknown JSON. sanitizeMcpConfig
 * passes each list item to sanitizeMcpServer, which builds a new object from the fields it knows,
 * so others vanish. An invalid entry is dropped without an error, and callers see that only by its
 * absence.
 */
import { isRecord, listOf, recordOf, trimmed } from '@vantrel/platform/records';
import { webUrl } from '../http/origins.ts';

interface ServerNames {
  id: string;
  enabled: boolean;
  label?: string;
  /** The template that the entry was made from. */
  templateId?: string;
}

/** A server that the agent starts itself. */
export interface LocalMcpServer extends ServerNames {
  transport: 'stdio';
  command: string;
  args?: string[];
  env?: Record<string, string>;
}

export interface RemoteMcpServer extends ServerNames {
  transport: 'sse' | 'http';
  url: string;
  headers?: Record<string, string>;
}

/**
 * The transport tells the two apart; checking it gives typed access to command or url.
 */
export type McpServerEntry = LocalMcpServer | RemoteMcpServer;

export interface McpConfig {
  servers: McpServerEntry[];
}

/**
 * A letter or digit, then up to 63 more characters that may also be _ or -, so 64 at most.
 */
const SERVER_ID_PATTERN = /^[A-Za-z0-9][A-Za-z0-9_-]{0,63}$/;

/** The valid entries in their order; of several with one id, the first. */
export function sanitizeMcpConfig(value: unknown): McpConfig {
  // A Map keeps the order of insertion, and an id such as constructor is an ordinary key in it.
  const servers = new Map<string, McpServerEntry>();
  for (const item of listOf(recordOf(value)['servers'])) {
    const entry = sanitizeMcpServer(item);
    if (entry && !servers.has(entry.id)) servers.set(entry.id, entry);
  }
  return { servers: [...servers.values()] };
}

export function sanitizeMcpServer(value: unknown): McpServerEntry | undefined {
  if (!isRecord(value)) return undefined;
  const id = trimmed(value['id']);
  if (!id || !SERVER_ID_PATTERN.test(id)) return undefined;
  // A missing transport means stdio, while an unknown text such as STDIO is kept and ends in
  // undefined below.
  const transport = typeof value['transport'] === 'string' ? value['transport'] : 'stdio';
  // Only a literal false disables a server; a missing value leaves it enabled.
  const enabled = value['enabled'] !== false;
  const label = trimmed(value['label']);
  const templateId = trimmed(value['templateId']);
  const names = { enabled, ...(label && { label }), ...(templateId && { templateId }) };
  if (transport === 'stdio') {
    const command = trimmed(value['command']);
    if (!command) return undefined;
    // Empty arguments stay, since dropping one would shift those after it.
    const args = Array.isArray(value['args'])
      ? value['args'].filter((arg) => typeof arg === 'string')
      : [];
    const env = sanitizeStringMap(value['env']);
    return { id, transport, ...names, command, ...(args.length && { args }), ...(env && { env }) };
  }
  if (transport === 'sse' || transport === 'http') {
    // Stores the normalised address, with the host in lower case and a default port removed.
    const url = webUrl(value['url'])?.href;
    if (!url) return undefined;
    const headers = sanitizeStringMap(value['headers']);
    return { id, transport, ...names, url, ...(headers && { headers }) };
  }
  return undefined;
}

/** The members with a name and a value; nothing when there are none. */
export function sanitizeStringMap(value: unknown): Record<string, string> | undefined {
  if (!isRecord(value)) return undefined;
  // Only the check uses the trimmed value; a member that passes keeps its blanks, so " b " is
  // stored as it is.
  const members = Object.entries(value).filter(
    (member): member is [string, string] =>
      member[0] !== '__proto__' &&
      member[0] !== 'constructor' &&
      member[0].trim() !== '' &&
      trimmed(member[1]) !== '',
  );
  return members.length > 0 ? Object.fromEntries(members) : undefined;
}
