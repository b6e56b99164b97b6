/*
 * Builds the system prompt of one agent run. Skill, design system, memory, settings and voices are
 * loaded side by side, the template is read from the database, and it all goes as one input to
 * `composeSystemPrompt`. The loaders of memory, settings and voices catch and log their own
 * failures, so the run goes on without that part; an error while loading the skill or the design
 * system rejects the whole call. The folder of the skill in use is returned beside the prompt.
 */
import type { Project, ProjectMetadata } from '@vantrel/contracts/projects';
import type { ConnectedMcpServer } from '@vantrel/contracts/prompts/external-mcp';
import { needsElevenLabsVoice } from '@vantrel/contracts/prompts/metadata/voices';
import { composeSystemPrompt, type SystemPromptInput } from '@vantrel/contracts/prompts/system';
import { failureMessage } from '@vantrel/platform/failure-text';
import { loadCraftSections } from '../library/craft/craft-sections.ts';
import { designTitle } from '../library/design-systems/design-md.ts';
import {
  readDesignSystem,
  resolveDesignSystemAssets,
} from '../library/design-systems/design-systems.ts';
import { listSkills } from '../library/skills/list-skills.ts';
import { findSkillById } from '../library/skills/skill-ids.ts';
import { AUDIO_MODELS_BY_KIND, IMAGE_MODELS, VIDEO_MODELS } from '../media/models.ts';
import { listElevenLabsVoiceOptions } from '../media/voices.ts';
import { composeMemoryBody } from '../memory/prompt-block.ts';
import { readAppConfig } from '../settings/app-config.ts';
import type { DaemonPaths } from '../startup/folders.ts';
import type { Database } from '../store/database.ts';
import { getTemplate } from '../store/templates.ts';

/**
 * A `null` project leaves the prompt without metadata, project instructions or a template. For
 * `skillId` and `designSystemId`, `undefined` falls back to the project's choice; an empty string
 * doesn't, and so switches the skill or design system off for this run.
 */
export interface PromptedRun {
  agentId: string;
  /** "plain" when the agent's output has no structure. */
  streamFormat: string;
  project: Project | null;
  /** These two take the place of the project's own. */
  skillId: string | undefined;
  designSystemId: string | undefined;
  connectedExternalMcp: readonly ConnectedMcpServer[];
}

export interface DaemonSystemPrompt {
  prompt: string;
  /** Where the files lie that the active skill's text refers to. */
  activeSkillDir: string | undefined;
}

/** Gathers what the library, the settings and the project hold for this run, and puts it in words. */
export async function composeDaemonSystemPrompt(
  { db, paths }: { db: Database; paths: DaemonPaths },
  run: PromptedRun,
): Promise<DaemonSystemPrompt> {
  const { agentId, streamFormat, project, connectedExternalMcp } = run;
  const metadata = project?.metadata;
  const [skill, designSystem, memoryBody, userInstructions, voices] = await Promise.all([
    activeSkill(paths, run.skillId ?? project?.skillId),
    activeDesignSystem(paths, run.designSystemId ?? project?.designSystemId),
    personalMemory(paths.RUNTIME_DATA_DIR),
    customInstructions(paths.RUNTIME_DATA_DIR),
    voicesToChooseFrom(paths.PROJECT_ROOT, metadata),
  ]);
  // The spreads come last, so a key they hold would replace the same key above them. An absent
  // skill spreads as nothing.
  const input: SystemPromptInput = {
    agentId,
    streamFormat,
    metadata,
    connectedExternalMcp,
    memoryBody,
    userInstructions,
    projectInstructions: project?.customInstructions,
    template: templateOf(db, metadata),
    // It has to stand last, after the client's instructions.
    includeCodexImagegenOverride: false,
    ...skill?.input,
    ...designSystem,
    ...voices,
  };
  const mediaModels = { image: IMAGE_MODELS, video: VIDEO_MODELS, audio: AUDIO_MODELS_BY_KIND };
  return { prompt: composeSystemPrompt(input, { mediaModels }), activeSkillDir: skill?.dir };
}

async function activeSkill(paths: DaemonPaths, id: string | null | undefined) {
  if (!id) return undefined;
  const skill = findSkillById(await listSkills(paths.ALL_SKILL_LIKE_ROOTS), id);
  // An id that matches no listed skill ends like no id at all: no skill text, no craft sections
  // and no folder.
  if (!skill) return undefined;
  const craft = await loadCraftSections(paths.CRAFT_DIR, skill.craftRequires);
  const input: SystemPromptInput = {
    skillBody: skill.body,
    skillName: skill.name,
    skillMode: skill.mode,
    craftBody: craft.body,
    craftSections: craft.sections,
  };
  return { dir: skill.dir, input };
}

async function activeDesignSystem(
  { DESIGN_SYSTEMS_DIR: builtIn, USER_DESIGN_SYSTEMS_DIR: installed }: DaemonPaths,
  id: string | null | undefined,
): Promise<SystemPromptInput> {
  if (!id) return {};
  // The built-in folder wins when both hold the id. The installed one is read only if the first
  // gives null or undefined; an empty body counts as found.
  const body = (await readDesignSystem(builtIn, id)) ?? (await readDesignSystem(installed, id));
  const assets = await resolveDesignSystemAssets(id, builtIn, installed);
  // The title is derived from the body, so it is null when the body is; the assets are passed on
  // either way.
  return {
    designSystemBody: body,
    designSystemTitle: body === null ? null : designTitle(body, id),
    designSystemTokensCss: assets.tokensCss,
    designSystemFixtureHtml: assets.fixtureHtml,
  };
}

async function personalMemory(dataDir: string): Promise<string> {
  try {
    return await composeMemoryBody(dataDir);
  } catch (error) {
    console.warn('[memory] composeMemoryBody failed', error);
    return '';
  }
}

async function customInstructions(dataDir: string): Promise<string | null | undefined> {
  try {
    return (await readAppConfig(dataDir)).customInstructions;
  } catch (error) {
    console.warn('[custom-instructions] readAppConfig failed', error);
    return undefined;
  }
}

function templateOf(db: Database, metadata: ProjectMetadata | undefined) {
  const { kind, templateId } = metadata ?? {};
  // The database is asked only for a project of kind 'template' whose id is a string; a
  // `templateId` on another kind has no effect.
  return kind === 'template' && typeof templateId === 'string' ? getTemplate(db, templateId) : null;
}

/** The user's ElevenLabs voices, for a speech project that still needs one. */
async function voicesToChooseFrom(
  projectRoot: string,
  metadata: ProjectMetadata = {},
): Promise<SystemPromptInput> {
  if (!needsElevenLabsVoice(metadata)) return {};
  try {
    return { audioVoiceOptions: await listElevenLabsVoiceOptions(projectRoot, { limit: 100 }) };
  } catch (error) {
    // The message goes into the prompt input in place of the options. That keeps a failed lookup
    // distinct from a project that needs no voice, which yields an empty object.
    const audioVoiceOptionsError = failureMessage(error);
    console.warn('[elevenlabs] voice option lookup failed:', audioVoiceOptionsError);
    return { audioVoiceOptionsError };
  }
}
