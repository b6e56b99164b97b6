/*
 * Joins the line reader to the mapper of one agent. The kind is resolved once, when the handler is
 * made, and the mapper then sees each record and says whether it knew it. State is created along
 * with the mapper, so two handlers never share announced calls or text.
 */
import { isRecord } from '@vantrel/platform/records';
import type { AgentEventSink, AgentOutput } from '../types.ts';
import { handleCodexEvent } from './codex.ts';
import { handleCursorEvent } from './cursor.ts';
import { handleGeminiEvent } from './gemini.ts';
import { createJsonLineReader } from './lines.ts';
import { handleOpenCodeEvent } from './opencode.ts';

/** Reads the JSON events of OpenCode, Gemini CLI, Cursor Agent or Codex; the rest becomes `raw`. */
export function createJsonEventStreamHandler(kind: string, sink: AgentEventSink): AgentOutput {
  const handle = eventMapper(kind, sink);
  return createJsonLineReader(
    (value, line) => {
      // The mappers answer false only before sending anything, so a record never appears both as
      // an event and as `raw`. A mapper that sends first and then answers false would break this.
      if (!isRecord(value) || !handle(value)) sink({ type: 'raw', line });
    },
    (line) => sink({ type: 'raw', line }),
  );
}

/** Answers whether it knew the record. */
type EventMapper = (record: Record<string, unknown>) => boolean;

function eventMapper(kind: string, sink: AgentEventSink): EventMapper {
  switch (kind) {
    case 'opencode': {
      const state = { openCodeToolUses: new Set<string>() };
      return (record) => handleOpenCodeEvent(record, sink, state);
    }
    case 'gemini':
      return (record) => handleGeminiEvent(record, sink);
    case 'cursor-agent': {
      const state = { cursorTextSoFar: '' };
      return (record) => handleCursorEvent(record, sink, state);
    }
    case 'codex': {
      const state = {
        codexToolUses: new Set<string>(),
        codexErrorEmitted: false,
        codexPreviousEventWasAgentMessage: false,
        codexLastAgentMessageEndedWithNewline: false,
      };
      return (record) => handleCodexEvent(record, sink, state);
    }
    default:
      // An unknown kind is no failure: nothing is recognised, and the whole output passes through
      // as `raw`.
      return () => false;
  }
}
