import { readMemoryConfig } from '../config.ts';
import { type MemoryEntrySummary, withoutBody } from '../entry.ts';
import { emitChange } from '../events.ts';
import { type EntryIdentity, upsertMemoryEntry } from '../store.ts';
import { truncate } from './cut-text.ts';
import { recordHeuristic, recordSkip } from './extraction-log.ts';
import { REMEMBER_PATTERNS, type RememberPattern } from './patterns.ts';

const MIN_FACT_CHARS = 3;
const MAX_FACT_CHARS = 200;

/**
 * Writes down what a message states outright: "remember that …", "I prefer …", "我喜欢…". Gives the
 * entries written; one that can't be written is logged and left out.
 */
export async function extractFromMessage(
  dataDir: string,
  userMessage: string,
): Promise<MemoryEntrySummary[]> {
  if (!userMessage.trim()) {
    recordSkip({ userMessage, reason: 'empty-message', kind: 'heuristic' });
    return [];
  }
  const { enabled } = await readMemoryConfig(dataDir);
  if (!enabled) {
    recordSkip({ userMessage, reason: 'memory-disabled', kind: 'heuristic' });
    return [];
  }

  const written: MemoryEntrySummary[] = [];
  for (const { pattern, fact } of statedFacts(userMessage)) {
    try {
      written.push(await writeFact(dataDir, pattern, fact));
    } catch (error) {
      console.error('[memory] auto-extract write failed', error);
    }
  }
  const writtenCount = written.length;
  if (writtenCount > 0) emitChange({ kind: 'extract', count: writtenCount, source: 'heuristic' });
  recordHeuristic({ userMessage, writtenCount, writtenIds: written.map(({ id }) => id) });
  return written;
}

interface StatedFact {
  pattern: RememberPattern;
  fact: string;
}

/** Several patterns may find the same fact; it counts once. */
function statedFacts(message: string): StatedFact[] {
  const seen = new Set<string>();
  return REMEMBER_PATTERNS.flatMap((pattern) => {
    const captured = (pattern.re.exec(message)?.[1] ?? '').trim();
    const fact = truncate(captured, MAX_FACT_CHARS);
    const key = `${pattern.type}::${pattern.name}::${fact.toLowerCase()}`;
    if (captured.length < MIN_FACT_CHARS || seen.has(key)) return [];
    seen.add(key);
    return [{ pattern, fact }];
  });
}

async function writeFact(
  dataDir: string,
  { type, name, descriptionTemplate, bodyTemplate }: RememberPattern,
  fact: string,
): Promise<MemoryEntrySummary> {
  const description = truncate(applyTemplate(descriptionTemplate, fact), MAX_FACT_CHARS);
  const body = applyTemplate(bodyTemplate, fact);
  const entry = await upsertMemoryEntry(
    dataDir,
    { type, name, description, body },
    { silent: true, source: 'heuristic', identity: identityOfFact(fact, body) },
  );
  return withoutBody(entry);
}

/** The fact stands in the first line of the body; the entry's name is the pattern's. */
function identityOfFact(fact: string, newBody: string): EntryIdentity {
  const linesOf = (body: string) => body.toLowerCase().split(/\r?\n/);
  const [stated = ''] = linesOf(newBody);
  return { text: fact, isSame: ({ body }) => linesOf(body).includes(stated) };
}

/** A function as replacement: "$" in the fact is just that. */
export const applyTemplate = (template: string, captured: string) =>
  template.replaceAll('$1', () => captured);
