/*
 * Produces a project's `DESIGN.md` by collecting its inputs, asking a model for the text and
 * writing the answer into the project folder. All of this runs under a lock file in that folder,
 * from the first input read to the final write, so a second run cannot interleave with it. The
 * inputs yield both the prompts and the facts that are later reported next to the token counts.
 * Provider trouble surfaces as `FinalizeUpstreamError` and a held lock as
 * `FinalizePackageLockedError`, which lets a caller tell them apart.
 */
import { cp, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Project } from '@vantrel/contracts/projects';
import { ENDPOINTS } from '@vantrel/platform/endpoints';
import { failureMessage } from '@vantrel/platform/failure-text';
import { bodyText } from '@vantrel/platform/fetch-within';
import {
  isMissing,
  LockHeldError,
  withLockFile,
  writeFileAtomically,
} from '@vantrel/platform/files';
import { recordOf } from '@vantrel/platform/records';
import { redactionOf } from '@vantrel/platform/secret-redaction';
import { readDesignSystem } from '../../../library/design-systems/design-systems.ts';
import { requestFailureMessage } from '../../../providers/checks/failures.ts';
import { parseReply } from '../../../providers/checks/parsed-reply.ts';
import type { Database } from '../../../store/database.ts';
import { getProject } from '../../../store/projects.ts';
import { ensureProject, linkedFolderOf } from '../../files/paths.ts';
import { exportProjectTranscript } from '../transcript/export-transcript.ts';
import {
  type AnthropicRequest,
  callAnthropicWithRetry,
  extractDesignMd,
  FinalizeUpstreamError,
} from './anthropic.ts';
import { resolveCurrentArtifact } from './current-artifact.ts';
import { buildSynthesisPrompt, truncateTranscriptForPrompt } from './synthesis-prompt.ts';

const DEFAULT_MAX_TOKENS = 16_000;
const CALL_TIMEOUT_MS = 120_000;
const STALE_LOCK_MS = 30 * 60_000;

export interface FinalizeOptions {
  apiKey: string;
  model: string;
  baseUrl?: string | undefined;
  maxTokens?: number | undefined;
  /** Gives the synthesis up. */
  signal?: AbortSignal;
  /** Until the provider begins to answer. */
  timeoutMs?: number;
  now?: () => Date;
}

export interface FinalizedDesign {
  designMdPath: string;
  bytesWritten: number;
  model: string;
  /**
   * Zero when the provider reported no number; the same holds for the output tokens.
   */
  inputTokens: number;
  outputTokens: number;
  /**
   * Null when the project has no artifact; `updatedAt` alone is null when its manifest is absent
   * or carries no time.
   */
  artifact: { name: string; updatedAt: string | null } | null;
  transcriptMessageCount: number;
  designSystemId: string | null;
}

export class FinalizePackageLockedError extends Error {
  constructor(projectId: string) {
    super(`finalize is already in progress for project ${projectId}`);
    this.name = 'FinalizePackageLockedError';
  }
}

/**
 * Has a model write the project's `DESIGN.md` from its transcript, design system and current
 * artifact. A design system is looked up in the given folders in their order.
 */
export async function finalizeDesignPackage(
  db: Database,
  projectsRoot: string,
  designSystemFolders: readonly string[],
  projectId: string,
  options: FinalizeOptions,
): Promise<FinalizedDesign> {
  const project = getProject(db, projectId);
  if (!project) throw new Error(`project not found: ${projectId}`);
  // The lock file lies in this folder, so the folder has to be settled before the lock can be
  // taken.
  const folder = await ensureProject(projectsRoot, projectId, project.metadata);
  const lockPath = join(folder, '.finalize.lock');
  try {
    return await withLockFile(lockPath, { staleAfterMs: STALE_LOCK_MS }, async () => {
      const { prompts, facts } = await gatherInputs(
        db,
        projectsRoot,
        designSystemFolders,
        project,
        options.now?.() ?? new Date(),
      );
      // The two defaults must come after the spread: `options` may carry `baseUrl` or `maxTokens`
      // as an explicit undefined, which would otherwise overwrite them.
      const reply = await askModel({
        ...prompts,
        ...options,
        baseUrl: options.baseUrl ?? ENDPOINTS.anthropicApi,
        maxTokens: options.maxTokens ?? DEFAULT_MAX_TOKENS,
      });
      // Throws when the reply holds no text. That happens before the backup and the write, so an
      // existing `DESIGN.md` stays as it was.
      const document = extractDesignMd(reply);
      const designMdPath = join(folder, 'DESIGN.md');
      // The copy has to be made before the next line replaces the file.
      if (linkedFolderOf(project.metadata)) await backUp(folder, designMdPath);
      await writeFileAtomically(designMdPath, document, { flush: true });
      const usage = recordOf(recordOf(reply)['usage']);
      return {
        designMdPath,
        bytesWritten: Buffer.byteLength(document),
        model: options.model,
        inputTokens: countOf(usage['input_tokens']),
        outputTokens: countOf(usage['output_tokens']),
        ...facts,
      };
    });
  } catch (error) {
    // Only the lock's own error is translated; everything else passes through unchanged for the
    // caller to classify.
    if (error instanceof LockHeldError) throw new FinalizePackageLockedError(projectId);
    throw error;
  }
}

const countOf = (value: unknown) => (typeof value === 'number' ? value : 0);

async function gatherInputs(
  db: Database,
  projectsRoot: string,
  designSystemFolders: readonly string[],
  { id: projectId, designSystemId, metadata }: Project,
  generatedAt: Date,
) {
  // The export writes the transcript to a file and returns its path, so the text is read back from
  // there. The count it reports covers the whole transcript, even if the prompt receives a
  // shortened one.
  const exported = await exportProjectTranscript(db, projectsRoot, projectId);
  const transcript = await readFile(exported.path, 'utf8');
  const artifact = await resolveCurrentArtifact(db, projectsRoot, projectId, metadata);
  const transcriptMessageCount = exported.messageCount;
  return {
    prompts: buildSynthesisPrompt({
      projectId,
      transcript: truncateTranscriptForPrompt(transcript),
      transcriptMessageCount,
      designSystemId,
      designSystemText: await designSystemText(designSystemFolders, designSystemId),
      artifact,
      generatedAt,
    }),
    facts: {
      artifact: artifact
        ? { name: artifact.name, updatedAt: artifact.manifest?.updatedAt ?? null }
        : null,
      transcriptMessageCount,
      designSystemId,
    },
  };
}

async function designSystemText(
  folders: readonly string[],
  id: string | null,
): Promise<string | null> {
  if (id === null) return null;
  // The first folder that knows the id wins, so the order of the folders decides between two
  // systems with the same id.
  for (const folder of folders) {
    const text = await readDesignSystem(folder, id);
    if (text !== null) return text;
  }
  return null;
}

/** The provider's reply. The time limit ends when it begins: a long document takes its time. */
async function askModel({
  signal,
  timeoutMs = CALL_TIMEOUT_MS,
  ...request
}: AnthropicRequest & Pick<FinalizeOptions, 'signal' | 'timeoutMs'>): Promise<unknown> {
  const limit = new AbortController();
  // One timer covers both attempts of the call and the pause between them, not each attempt
  // separately.
  const timer = setTimeout(() => limit.abort(), timeoutMs);
  // Whichever comes first, the caller giving up or the time limit, aborts the request.
  const either = signal ? AbortSignal.any([signal, limit.signal]) : limit.signal;
  let response: Response;
  try {
    response = await callAnthropicWithRetry(request, either);
  } catch (error) {
    // An abort keeps its own error, because the route recognises it by name and answers
    // differently than for a network failure, which becomes a 502 below.
    if (error instanceof FinalizeUpstreamError || either.aborted) throw error;
    const message = `upstream network error: ${requestFailureMessage(error)}`;
    throw new FinalizeUpstreamError(502, '', message);
  } finally {
    // From here on only the caller's signal can still stop the reading of the body.
    clearTimeout(timer);
  }
  const text = await bodyText(response).catch((error) => {
    throw notJson(failureMessage(error));
  });
  // The failure text may quote the body, and the body may repeat the key, so the parser is told
  // what to redact.
  const parsed = parseReply(text, redactionOf(request.apiKey));
  if (parsed.failure !== undefined) throw notJson(parsed.failure);
  return parsed.reply;
}

const notJson = (reason: string) =>
  new FinalizeUpstreamError(502, '', `upstream Anthropic returned non-JSON body: ${reason}`);

/** A linked folder may hold a `DESIGN.md` that its user wrote. */
async function backUp(folder: string, designMdPath: string): Promise<void> {
  // Colons are not allowed in Windows file names. For example, `2030-01-02T03:04:05.678Z` becomes
  // `2030-01-02T03-04-05-678Z`.
  const stamp = new Date().toISOString().replace(/[:.]/g, '-');
  const copy = join(folder, `DESIGN.backup-${stamp}.md`);
  try {
    // A link stays one: a copy of what it points at could bring any file of the user in here.
    await cp(designMdPath, copy, { verbatimSymlinks: true, force: false, errorOnExist: true });
  } catch (error) {
    // No `DESIGN.md` yet means there is nothing to keep. Any other failure ends the run before the
    // write, so the user's file is not replaced without a copy.
    if (!isMissing(error)) throw error;
  }
}
