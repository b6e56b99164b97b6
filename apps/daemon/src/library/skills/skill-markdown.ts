import { parseFrontmatter } from '@vantrel/platform/front-matter';

const MAX_SLUG_LENGTH = 64;

/** The folder name for a skill's name; empty when no letter or digit is left of it. */
export function slugifySkillName(name: string): string {
  return name
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9_]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, MAX_SLUG_LENGTH);
}

export interface SkillText {
  name: string;
  description: string;
  body: string;
  triggers: readonly string[];
}

export const escapeYamlString = (text: string) => text.replace(/[\\"]/g, '\\$&');

const quoted = (text: string) => `"${escapeYamlString(text)}"`;

/** `settings` are further lines of front matter, written as they are. */
export function buildSkillMarkdown(skill: SkillText, settings: readonly string[] = []): string {
  const description = skill.description.trim();
  const triggers = skill.triggers.map((trigger) => trigger.trim()).filter(Boolean);
  return [
    '---',
    `name: ${quoted(skill.name)}`,
    ...(description ? ['description: |'] : []),
    ...(description ? description.split(/\r?\n/).map((line) => `  ${line}`) : []),
    ...(triggers.length > 0 ? ['triggers:'] : []),
    ...triggers.map((trigger) => `  - ${quoted(trigger)}`),
    ...settings,
    '---',
    '',
    skill.body.trim(),
    '',
  ].join('\n');
}

const REWRITTEN_KEYS = new Set(['name', 'description', 'triggers']);

/** The front matter lines of a `SKILL.md` that an edit of its texts must carry over. */
export function settingsLines(file: string): string[] {
  const text = file.replace(/^\uFEFF/, '');
  const head = text.slice(0, text.length - parseFrontmatter(text).body.length);
  const lines = head.split(/\r?\n/).slice(1);
  const block = lines.slice(0, lines.lastIndexOf('---'));
  // A block may be indented as a whole.
  const [indent = 0] = block
    .filter((line) => /^\s*[^\s#]/.test(line))
    .map((line) => line.search(/\S/))
    .sort((one, other) => one - other);
  let carried = false;
  return block
    .map((line) => line.slice(indent))
    .filter((line) => {
      // Indented and blank lines, and list items, belong to the key above them.
      const key = /^[^\s#-][^:]*(?=:)/.exec(line)?.[0].trim();
      if (key !== undefined) carried = !REWRITTEN_KEYS.has(key);
      else if (line.startsWith('#')) return true;
      return carried;
    });
}
