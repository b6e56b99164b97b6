import type { ProjectFile } from '@vantrel/contracts/projects';
import { memoryBlock } from '@vantrel/contracts/prompts/context-blocks';
import {
  type ConnectedMcpServer,
  renderConnectedExternalMcpDirective,
} from '@vantrel/contracts/prompts/external-mcp';

export interface PromptParts {
  /** How to call the daemon from the agent's process. */
  runtimeTools: string;
  /** What the system remembers of its user. */
  memory: string;
  /** Remote servers that the agent can call without signing in. */
  connectedMcp: readonly ConnectedMcpServer[];
  /** The client's own instructions. */
  clientInstructions: string;
  message: string;
  cwd?: string | undefined;
  files?: readonly ProjectFile[] | undefined;
  linkedDirs: readonly string[];
  attachments: readonly string[];
  images: readonly string[];
}

const CHARTER = `You are an expert designer. The user works with you in Vantrel, a local design studio, and judges what they see in its preview.

- Deliver finished files, not descriptions: a page is one self-contained HTML file unless the user asks for something else.
- Decide on one clear visual direction and carry it through type, colour, spacing and copy. No placeholder text.
- Change only what the user asks to change.
- End with one or two sentences that name the files you made or changed.`;

/** The whole text that an agent receives for one turn. */
export function composePrompt(parts: PromptParts): string {
  const instructions = [
    CHARTER + memoryBlock(parts.memory) + renderConnectedExternalMcpDirective(parts.connectedMcp),
    parts.runtimeTools,
    parts.clientInstructions,
  ]
    .map((text) => text.trim())
    .filter(Boolean)
    .join('\n\n---\n\n');
  const folders = workingFolderHint(parts) + linkedFoldersHint(parts.linkedDirs);
  const attached = parts.attachments.map((path) => `\`${path}\``).join(', ');
  return [
    `# Instructions (read first)\n\n${instructions}${folders}\n\n---\n`,
    `# User request\n\n${parts.message || '(No extra typed instruction.)'}`,
    attached && `\n\nAttached project files: ${attached}`,
    parts.images.length > 0 && `\n\n${parts.images.map((path) => `@${path}`).join(' ')}`,
  ]
    .filter(Boolean)
    .join('');
}

function workingFolderHint({ cwd, files }: PromptParts): string {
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
  const list = linkedDirs.map((folder) => `- \`${folder}\``).join('\n');
  return `\n\nLinked code folders (read-only reference code the user wants you to see):\n${list}`;
}
