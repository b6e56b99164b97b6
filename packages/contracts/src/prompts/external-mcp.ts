/*
 * Tells the agent which external MCP servers already hold a token, so that it calls their real
 * tools and leaves the synthetic authentication tools alone. The server list is reduced to
 * Markdown bullets, which are then set into a fixed directive behind a rule.
 */
import { RULE_SEPARATOR } from './markdown.ts';

export type ConnectedMcpServer = { id: string; label?: string };

/** `servers`: those that the run's `.mcp.json` hands to the agent with a token. Empty when there are none. */
export function renderConnectedExternalMcpDirective(
  servers: readonly ConnectedMcpServer[] | null | undefined,
): string {
  // Returning an empty or one-item array lets flatMap drop servers whose id is missing or blank.
  // The id "notes" with the label "Notes" gives a bullet with "(Notes)" after the id; a blank or
  // identical label gives the id alone.
  const lines = (servers ?? []).flatMap((server) => {
    const id = server.id?.trim();
    if (!id) return [];
    const label = server.label?.trim() || id;
    return [label === id ? `- \`${id}\`` : `- \`${id}\` (${label})`];
  });
  // Checked after the filtering, so a list holding nothing but blank ids also yields no directive.
  if (lines.length === 0) return '';
  return `${RULE_SEPARATOR}${directive(lines.join('\n'))}\n`;
}

function directive(serverLines: string): string {
  return `## External MCP servers — already authenticated

These servers are already authenticated for this run: the daemon put an OAuth bearer token for each into \`.mcp.json\`. Call their real tools directly.

${serverLines}

**For these servers, never call a tool named \`mcp__<server>__authenticate\` or \`mcp__<server>__complete_authentication\`.** They are synthetic fallbacks that Claude Code exposes when its first HTTP connection briefly put a server into a needs-authentication state. Their flow redirects to \`localhost:<random>/callback\` and cannot complete in this environment, while the real tools (for example \`generate_image\`, \`models_explore\` and \`balance\`) are already reachable.

When a real tool fails with an authentication error, report the exact tool name and error text, then stop. The user reconnects the server under "Settings → External MCP"; never retry through an \`*_authenticate\` tool.`;
}
