import type { ProjectFile } from '@vantrel/contracts/projects';
import { RULE_SEPARATOR } from '@vantrel/contracts/prompts/markdown';

export interface InstructionParts {
  daemonSystemPrompt: string;
  /** How to call the daemon from the agent's process. */
  runtimeToolPrompt: string;
  clientSystemPrompt: string;
  /** Contradicts what stands in the others, so it has the last word. */
  finalPromptOverride: string;
}

/** All instructions of a turn; the override stands in them once, at their end. */
export function composeLiveInstructionPrompt(parts: InstructionParts): string {
  const override = parts.finalPromptOverride.trim();
  const withoutOverride = (text: string) => (override ? text.replaceAll(override, '') : text);
  return joinSections([
    ...[parts.daemonSystemPrompt, parts.runtimeToolPrompt, parts.clientSystemPrompt].map(
      withoutOverride,
    ),
    override,
  ]);
}

export function joinSections(texts: readonly string[]): string {
  return texts
    .map((text) => text.trim())
    .filter(Boolean)
    .join(RULE_SEPARATOR);
}

export interface TurnText {
  instructions: string;
  /** Absent when the run has no project. */
  cwd?: string | undefined;
  /** Newest first; absent when they could not be listed. */
  files?: readonly ProjectFile[] | undefined;
  linkedDirs: readonly string[];
  message: string;
  /** Project files that the user attached. */
  attachments: readonly string[];
  /** The preview comments in words, or nothing. */
  commentHint: string;
  images: readonly string[];
}

/** The whole text that an agent receives for one turn. */
export function composeFinalPrompt(turn: TurnText): string {
  const { instructions, message, attachments, images } = turn;
  const folders = workingFolderHint(turn) + linkedFoldersHint(turn.linkedDirs);
  const heading = instructions
    ? `# Instructions (read first)\n\n${instructions}`
    : folders && '# Instructions';
  const request = message.trim() ? message : '(No extra typed instruction.)';
  return [
    heading && `${heading}${folders}\n\n---\n`,
    `# User request\n\n${request}`,
    attachments.length > 0
      ? `\n\nAttached project files: ${attachments.map(quoted).join(', ')}`
      : '',
    turn.commentHint,
    images.length > 0 ? `\n\n${images.map((path) => `@${path}`).join(' ')}` : '',
  ].join('');
}

const quoted = (path: string) => `\`${path}\``;

function workingFolderHint({ cwd, files }: TurnText): string {
  if (!cwd) return '';
  const folder = `\n\nYour working directory: ${cwd}\nWrite project files relative to it (e.g. \`index.html\`, \`assets/x.png\`). The user can browse those files in real time.`;
  if (!files) return folder;
  if (files.length === 0) {
    return `${folder}\nThis folder is empty. Choose a clear, descriptive filename for whatever you create.`;
  }
  const list = files.map((file) => `- ${file.name}`).join('\n');
  return `${folder}\nFiles already in this folder (do NOT overwrite unless the user asks; pick a fresh, descriptive name for new artifacts):\n${list}`;
}

function linkedFoldersHint(linkedDirs: readonly string[]): string {
  if (linkedDirs.length === 0) return '';
  const list = linkedDirs.map((folder) => `- ${quoted(folder)}`).join('\n');
  return `\n\nLinked code folders (read-only reference code the user wants you to see):\n${list}`;
}
