/*
 * Builds the whole HTML page that ends a sign-in, for success and failure alike. The result leaves
 * it two ways: as escaped text in the body, and as a JSON message of type mcp-oauth that the
 * page's script posts to its opener and on a broadcast channel. Each way needs its own escaping,
 * since HTML entities aren't decoded inside a script element.
 */
import { escapeHtml } from '@vantrel/platform/html';

export type OAuthResult = { ok: true; serverId: string } | { ok: false; message: string };

/** What the user sees after signing in. The page tells the user interface how it went. */
export function renderOAuthResultPage(result: OAuthResult): string {
  const heading = result.ok ? 'Connected' : 'Authorization failed';
  // Both branches escape their variable part here, as the template inserts the text as it stands;
  // the success text has markup of its own, so it can't be escaped later as a whole.
  const text = result.ok
    ? `Your MCP server <code>${escapeHtml(result.serverId)}</code> is now connected. You can close this tab and return to Vantrel.`
    : escapeHtml(result.message);
  // The script makes its two sends in separate try blocks, so an opener that throws doesn't keep
  // the message from the channel.
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${heading} — Vantrel</title>
<style>
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; }
  body { display: grid; place-content: center; min-height: 100vh; margin: 0; text-align: center; }
  main { max-width: 32rem; padding: 1.5rem; overflow-wrap: anywhere; }
  h1 { font-size: 1.5rem; color: ${result.ok ? 'light-dark(#15803d, #4ade80)' : 'light-dark(#b91c1c, #f87171)'}; }
  button { font: inherit; padding: 0.4rem 1rem; }
</style>
</head>
<body>
<main>
<h1>${result.ok ? '\u2705' : '\u26A0\uFE0F'} ${heading}</h1>
<p>${text}</p>
<button type="button" onclick="window.close()">Close this tab</button>
</main>
<script>
const message = ${scriptJson({ type: 'mcp-oauth', ...result })};
try {
  if (window.opener && !window.opener.closed) window.opener.postMessage(message, '*');
} catch {}
try {
  const channel = new BroadcastChannel('vantrel-mcp-oauth');
  channel.postMessage(message);
  channel.close();
} catch {}
</script>
</body>
</html>
`;
}

/** JSON in which no text can end the script element. */
const scriptJson = (value: unknown) =>
  JSON.stringify(value).replace(
    /[<>&\u2028\u2029]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
