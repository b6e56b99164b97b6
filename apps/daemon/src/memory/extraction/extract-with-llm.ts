/*
 * Turns one exchange between user and assistant into new memory entries by asking a model for
 * proposals. Three checks come first: memory must be on, the message must not be blank, and a
 * provider must be found; a failed check leaves a skipped record and gives an empty list. After
 * that an attempt is opened in the log, and its id ties the later marks to one record. The stored
 * entries are listed before the model is asked, then used again to drop proposals whose type and
 * name are already taken.
 */
import { failureMessage } from '@vantrel/platform/failure-text';
import { resolveProviderConfig } from '../../media/credentials.ts';
import { readMemoryConfig } from '../config.ts';
import { type MemoryEntrySummary, withoutBody } from '../entry.ts';
import { emitChange } from '../events.ts';
import { composeMemoryBody } from '../prompt-block.ts';
import { listMemoryEntries, upsertMemoryEntry } from '../store.ts';
import { askModel } from './ask-model.ts';
import { startOf } from './cut-text.ts';
import {
  markFailed,
  markProposed,
  markProvider,
  markSuccess,
  recordSkip,
  startExtraction,
} from './extraction-log.ts';
import {
  type ChatProviderSetting,
  type ExtractionProvider,
  pickProvider,
} from './pick-provider.ts';
import { alreadyKnown, type ProposedEntry, parseEntries, renderUserPayload } from './proposals.ts';
import { SYSTEM_PROMPT } from './system-prompt.ts';

const MAX_NAME_CHARS = 80;
const MAX_DESCRIPTION_CHARS = 200;

export interface ExtractionOptions {
  /** Leads to the media settings, whose OpenAI key may serve. */
  projectRoot: string;
  chatAgentId?: string | undefined;
  chatProvider?: ChatProviderSetting | undefined;
}

interface Exchange {
  userMessage: string;
  assistantMessage: string;
}

/**
 * Asks a small model which facts of an exchange deserve to be remembered, and writes the new ones.
 * What goes wrong stands in the extraction log.
 */
export async function extractWithLLM(
  dataDir: string,
  exchange: Exchange,
  { projectRoot, chatAgentId, chatProvider }: ExtractionOptions,
): Promise<MemoryEntrySummary[]> {
  const userMessage = exchange.userMessage.trim();
  // The config is read before the blank check, so a blank message with memory off is logged as
  // 'memory-disabled', not as 'empty-message'.
  const { enabled, extraction } = await readMemoryConfig(dataDir);
  if (!enabled) {
    recordSkip({ userMessage, reason: 'memory-disabled' });
    return [];
  }
  if (!userMessage) {
    recordSkip({ userMessage, reason: 'empty-message' });
    return [];
  }
  const provider = await pickProvider({
    setting: extraction,
    chatAgentId,
    chatProvider,
    env: process.env,
    // Handed over as a function, so the media settings are read only if the choice of a provider
    // gets that far.
    mediaCredentials: () => resolveProviderConfig(projectRoot, 'openai'),
  });
  if (!provider) {
    recordSkip({ userMessage, reason: 'no-provider' });
    return [];
  }

  // Opened only once a provider is known; the exits above write records that are already finished.
  // From here on either markSuccess or markFailed has to end the attempt.
  const attempt = startExtraction({ userMessage });
  const { kind, model, credentialSource } = provider;
  markProvider(attempt, { kind, model, credentialSource });
  try {
    const { proposals, known } = await askForEntries(dataDir, provider, {
      ...exchange,
      userMessage,
    });
    // Marked before anything is written, so the log shows how many were proposed even if all of
    // them turn out to be known.
    markProposed(attempt, proposals.length);
    const written = await writeNewEntries(dataDir, proposals, known);
    const writtenIds = written.map(({ id }) => id);
    // Zero written entries still count as success: the model answered and nothing was new.
    markSuccess(attempt, { writtenCount: written.length, writtenIds });
    return written;
  } catch (error) {
    console.warn(`[memory-llm] ${kind} call failed`, failureMessage(error));
    markFailed(attempt, error);
    return [];
  }
}

async function askForEntries(
  dataDir: string,
  provider: ExtractionProvider,
  exchange: Exchange,
): Promise<{ proposals: ProposedEntry[]; known: MemoryEntrySummary[] }> {
  // A memory that can't be read only makes the model propose more than is new.
  const [currentMemory, known] = await Promise.all([
    composeMemoryBody(dataDir),
    listMemoryEntries(dataDir),
  ]).catch((): [string, MemoryEntrySummary[]] => ['', []]);
  // If either read above fails, both results are empty: the payload then says "(empty)" and no
  // proposal is dropped as known.
  const payload = renderUserPayload({ ...exchange, currentMemory });
  return { proposals: parseEntries(await askModel(provider, SYSTEM_PROMPT, payload)), known };
}

async function writeNewEntries(
  dataDir: string,
  proposals: readonly ProposedEntry[],
  known: readonly MemoryEntrySummary[],
): Promise<MemoryEntrySummary[]> {
  const written: MemoryEntrySummary[] = [];
  for (const proposal of proposals) {
    if (alreadyKnown(known, proposal)) continue;
    const entry = {
      type: proposal.type,
      name: startOf(proposal.name.trim(), MAX_NAME_CHARS),
      description: startOf(proposal.description.trim(), MAX_DESCRIPTION_CHARS),
      body: proposal.body.trim(),
    };
    // Caught for each entry, so one failed write neither stops the rest nor marks the whole
    // attempt as failed.
    try {
      written.push(
        withoutBody(await upsertMemoryEntry(dataDir, entry, { silent: true, source: 'llm' })),
      );
    } catch (error) {
      console.warn('[memory-llm] write failed', failureMessage(error));
    }
  }
  // One event for the whole batch, and none when nothing was written.
  if (written.length > 0) emitChange({ kind: 'extract', count: written.length, source: 'llm' });
  return written;
}
