import { hasIdForm, onOneLine } from './entry.ts';

/** What the index says before anybody wrote one. */
export const DEFAULT_INDEX = `# Memory

This is your auto-memory index. Each line points to a per-fact \`.md\`
file in the same folder. Lines you delete here stop being injected into
new chats; the underlying fact file stays on disk so you can paste it
back if you change your mind.

`;

const INDEX_LINK_RE = /^\s*-\s+\[([^\]]+)\]\(([^)]+)\)(\s+—\s+(.*))?$/;

const linesOf = (index: string) => index.split(/\r?\n/);
const linkTarget = (line: string) => INDEX_LINK_RE.exec(line)?.[2];

/** The entries that reach prompts. */
export function parseIndexLinkIds(index: string): Set<string> {
  return new Set(
    linesOf(index)
      .map(linkTarget)
      .filter((target) => target?.endsWith('.md'))
      .map((target) => target?.slice(0, -'.md'.length))
      .filter(hasIdForm),
  );
}

/** Puts an entry's line in its place, or at the end. All else belongs to the user and stays. */
export function ensureIndexHasEntry(
  index: string,
  { id, name, description }: { id: string; name: string; description: string },
): string {
  const summary = onOneLine(description);
  const line = `- [${linkText(name) || id}](${id}.md)${summary && ` — ${summary}`}`;
  const lines = linesOf(index);
  const at = lines.findIndex((each) => linkTarget(each) === `${id}.md`);
  if (at >= 0) lines[at] = line;
  else if (lines.at(-1) === '') lines.push(line);
  else lines.push('', line);
  return lines.join('\n');
}

export function removeIndexLine(index: string, id: string): string {
  return linesOf(index)
    .filter((line) => linkTarget(line) !== `${id}.md`)
    .join('\n');
}

/** A closing bracket would end the link's text, so brackets become round ones. */
function linkText(name: string): string {
  const text = onOneLine(name);
  return text.includes(']') ? text.replaceAll('[', '(').replaceAll(']', ')') : text;
}
