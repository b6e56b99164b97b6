import { basename, join } from 'node:path';

/** The folder inside a working folder that holds the skills staged for its agent. */
export const SKILLS_CWD_ALIAS = '.vx-skills';

const PREAMBLE_LABEL = '> **Skill root (relative to project):**';

/** The files beside `SKILL.md` that its text names. */
export function collectReferencedSideFiles(body: string): string[] {
  const files = new Set(body.match(/\b(?:assets|references)\/[A-Za-z0-9._-]+\b/g));
  if (/\bexample\.html\b/.test(body)) files.add('example.html');
  return [...files].sort();
}

/** Tells the agent, before the workflow, where the files lie that the workflow refers to. */
export function withSkillRootPreamble(
  body: string,
  dir: string,
  sideFiles: readonly string[],
): string {
  const root = `${SKILLS_CWD_ALIAS}/${basename(dir)}`;
  const [first] = sideFiles;
  const lines = [
    `${PREAMBLE_LABEL} \`${root}/\``,
    `> **Skill root (absolute fallback):** \`${dir}\``,
    '>',
    '> This skill has side files next to its `SKILL.md`. Where the workflow below',
    '> refers to one of them, open it by its relative form, rooted at the first path',
    first ? `> above: \`${first}\` is \`${root}/${first}\`.` : '> above.',
    '>',
    '> When that path cannot be reached from the working directory, use the absolute',
    `> path instead: \`${first ? join(dir, first) : dir}\`.`,
    '>',
    '> Both forms name the same file. Prefer the relative one: it stays inside the',
    '> project working directory.',
  ];
  if (first) {
    const known = sideFiles.map((file) => `\`${file}\``).join(', ');
    lines.push('>', `> Known side files in this skill: ${known}.`);
  }
  return `${lines.join('\n')}\n\n${body}`;
}

/** A client that edits a skill sends back the text it was shown, preamble included. */
export function withoutSkillRootPreamble(body: string): string {
  const text = body.trimStart();
  return text.startsWith(PREAMBLE_LABEL) ? text.replace(/^(?:>.*(?:\r?\n|$))+/, '') : body;
}
