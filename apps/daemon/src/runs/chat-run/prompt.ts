/*
 * Composes the text that an agent receives for one turn and settles which extra folders it may
 * read. The system prompt comes first, because building it also finds the active skill, whose
 * files are then staged in the project folder. Folder grants, research rules and the client's own
 * instructions are merged with it, and the user's message, attachments, comments and images
 * complete the prompt.
 */
import { homedir } from 'node:os';
import { basename } from 'node:path';
import type { ConnectedMcpServer } from '@vantrel/contracts/prompts/external-mcp';
import { renderResearchCommandContract } from '@vantrel/contracts/prompts/research-contract';
import { createAgentRuntimeToolPrompt } from '../../agent-tools/runtime-environment.ts';
import { stageActiveSkill } from '../../library/skills/stage-skill.ts';
import {
  resolveCodexGeneratedImagesDir,
  resolveGrantedCodexImagegenOverride,
  validateCodexGeneratedImagesDir,
} from '../../prompts/codex-images.ts';
import { renderCommentAttachmentHint } from '../../prompts/comment-hint.ts';
import { composeDaemonSystemPrompt } from '../../prompts/daemon-system-prompt.ts';
import {
  composeFinalPrompt,
  composeLiveInstructionPrompt,
  joinSections,
} from '../../prompts/live-prompt.ts';
import { resolveChatExtraAllowedDirs } from '../../prompts/readable-folders.ts';
import type { DaemonPaths } from '../../startup/folders.ts';
import type { Turn } from './agent/launch-plan.ts';
import type { ChatRunServices } from './services.ts';
import { projectAttachments } from './workspace.ts';

export interface PromptFacts extends Turn {
  /** Remote servers that the agent can call without signing in. */
  connectedMcp: readonly ConnectedMcpServer[];
  /**
   * Already narrowed by the caller to existing files inside the upload folder.
   */
  images: readonly string[];
  /** The user's variables for this agent. */
  configured: Readonly<Record<string, string>>;
}

/** What the agent is told, and the folders outside its own that this lets it read. */
export interface TurnPrompt {
  prompt: string;
  readableFolders: string[];
}

export async function composePrompt(
  { db, daemon, paths }: ChatRunServices,
  facts: PromptFacts,
): Promise<TurnPrompt> {
  const { def, request, workspace, images } = facts;
  const system = await composeDaemonSystemPrompt(
    { db, paths },
    {
      agentId: def.id,
      streamFormat: def.streamFormat ?? 'plain',
      project: workspace.project,
      skillId: request.skillId,
      designSystemId: request.designSystemId,
      connectedExternalMcp: facts.connectedMcp,
    },
  );
  // Awaited before the prompt is returned, so the staging attempt is over when the agent starts.
  await stageSkill(workspace.cwd, system.activeSkillDir);

  const { readableFolders, codexOverride } = grantFolders(paths, facts);
  const research = request.research ? renderResearchCommandContract(request.research) : '';
  const instructions = composeLiveInstructionPrompt({
    daemonSystemPrompt: system.prompt,
    runtimeToolPrompt: createAgentRuntimeToolPrompt(daemon.daemonUrl, facts.grant),
    clientSystemPrompt: joinSections([research, request.systemPrompt]),
    finalPromptOverride: codexOverride,
  });
  // Attachments are resolved against the working folder; without one, none are named.
  const prompt = composeFinalPrompt({
    ...workspace,
    instructions,
    message: request.message,
    attachments: projectAttachments(request.attachments, workspace.cwd),
    commentHint: renderCommentAttachmentHint(request.comments),
    images,
  });
  return { prompt, readableFolders };
}

/** Settles what the agent may read, and whether Codex may draw images by itself. */
function grantFolders(
  { SKILLS_DIR: skillsDir, DESIGN_SYSTEMS_DIR: designSystemsDir }: DaemonPaths,
  { def, workspace, configured }: PromptFacts,
) {
  const { project, linkedDirs } = workspace;
  // Later entries win: a variable that the user set for this agent replaces the daemon's own.
  const env = { ...process.env, ...configured };
  // The one validated result feeds both the readable folders and the Codex override, so the two
  // rest on the same folder. Skills, design systems and linked folders are passed as protected.
  const codexGeneratedImagesDir = validateCodexGeneratedImagesDir(
    resolveCodexGeneratedImagesDir(def.id, project?.metadata, env, homedir()),
    { protectedDirs: [skillsDir, designSystemsDir, ...linkedDirs] },
  );
  return {
    readableFolders: resolveChatExtraAllowedDirs({
      agentId: def.id,
      skillsDir,
      designSystemsDir,
      linkedDirs,
      codexGeneratedImagesDir,
    }),
    codexOverride: resolveGrantedCodexImagegenOverride(
      def.id,
      project?.metadata,
      codexGeneratedImagesDir,
    ),
  };
}

/** Puts the skill's files within the agent's reach. Its text names their own place as well. */
async function stageSkill(cwd: string | undefined, skillDir: string | undefined): Promise<void> {
  if (!cwd || !skillDir) return;
  // The folder's own name becomes the staged name: a skill in skills/poster ends up in
  // .vx-skills/poster of the project.
  const staging = await stageActiveSkill(cwd, basename(skillDir), skillDir, console.warn);
  if (staging.staged) return;
  // A refused staging doesn't stop the turn, since the prompt still names the original place.
  console.warn(`[vx] skill-stage skipped: ${staging.reason}; falling back to absolute paths`);
}
