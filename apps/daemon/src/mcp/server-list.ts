/*
 * Keeps the list of MCP servers in one JSON file of the data folder, sanitised both on reading and
 * on writing.
 */
import { join } from 'node:path';
import { inTurn } from '@vantrel/platform/in-turn';
import { readPrivateJsonOrNothing, writePrivateJson } from '@vantrel/platform/private-json';
import { type McpConfig, sanitizeMcpConfig } from './server-entry.ts';

const configFile = (dataDir: string) => join(dataDir, 'mcp-config.json');

export async function readMcpConfig(dataDir: string): Promise<McpConfig> {
  // A hand edit may have changed the file since it was written; a missing or broken one gives an
  // empty list.
  return sanitizeMcpConfig(await readPrivateJsonOrNothing(configFile(dataDir), 'mcp-config'));
}

/** Replaces the whole list by the valid entries of `body`, and gives what is stored. */
export function writeMcpConfig(dataDir: string, body: unknown): Promise<McpConfig> {
  const file = configFile(dataDir);
  return inTurn(file, async () => {
    const config = sanitizeMcpConfig(body);
    await writePrivateJson(file, config);
    return config;
  });
}
