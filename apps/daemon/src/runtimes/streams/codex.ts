/*
 * Turns the records of a Codex run into agent events. The record's type picks the step, and
 * finished items go on to a reader for commands or one for messages. The answer is true when a
 * record was recognised, even if nothing was sent for it, and false when the caller still has to
 * deal with it. One state object has to accompany the whole stream, with records in their original
 * order, because announcing commands, reporting errors and separating messages all depend on what
 * came before.
 */
import { isRecord } from '@vantrel/platform/records';
import type { AgentEventSink } from '../types.ts';
import { extractErrorMessage } from './error-message.ts';
import { contentText, optionalText, usageCounters } from './fields.ts';

type JsonRecord = Record<string, unknown>;

export interface CodexState {
  /** Ids of the commands already announced. */
  codexToolUses: Set<string>;
  /**
   * Stays true once set: a new turn does not clear it, so a stream reports one error at most.
   */
  codexErrorEmitted: boolean;
  codexPreviousEventWasAgentMessage: boolean;
  codexLastAgentMessageEndedWithNewline: boolean;
}

export function handleCodexEvent(
  record: JsonRecord,
  sink: AgentEventSink,
  state: CodexState,
): boolean {
  const { type, item, usage } = record;
  switch (type) {
    case 'error': {
      const message = extractErrorMessage(record['message'] ?? record['error'], 'Codex error');
      // Has to be decided before `emitFirstError`: a notice sent as an error would set the flag,
      // and the real failure after it would be swallowed.
      if (isReconnectNotice(message)) sink({ type: 'status', label: message });
      else emitFirstError(message, sink, state);
      return true;
    }
    case 'turn.failed': {
      const cause = record['error'] ?? record['message'];
      emitFirstError(extractErrorMessage(cause, 'Codex turn failed'), sink, state);
      return true;
    }
    case 'thread.started':
      sink({ type: 'status', label: 'initializing' });
      return true;
    case 'turn.started':
      // The first message of a new turn gets no line end in front, however the last turn's text
      // ended.
      endAgentMessages(state);
      sink({ type: 'status', label: 'running' });
      return true;
    case 'item.started':
      return isRecord(item) && readCommand(item, false, sink, state);
    case 'item.completed':
      if (!isRecord(item)) return false;
      // `readCommand` leaves state and sink alone when it answers false, so the same item can then
      // be tried as a message.
      return readCommand(item, true, sink, state) || readAgentMessage(item, sink, state);
    case 'turn.completed':
      if (!isRecord(usage)) return false;
      sink({
        type: 'usage',
        usage: usageCounters(usage, {
          input_tokens: 'input_tokens',
          output_tokens: 'output_tokens',
          cached_read_tokens: 'cached_input_tokens',
        }),
      });
      return true;
    default:
      return false;
  }
}

/** Codex tries again by itself; when it gives up, an error without this word follows. */
const isReconnectNotice = (message: string) => message.includes('Reconnecting...');

function emitFirstError(message: string, sink: AgentEventSink, state: CodexState): void {
  if (state.codexErrorEmitted) return;
  state.codexErrorEmitted = true;
  sink({ type: 'error', message });
}

function readCommand(
  item: JsonRecord,
  completed: boolean,
  sink: AgentEventSink,
  state: CodexState,
): boolean {
  const { type, id, exit_code: exitCode } = item;
  if (type !== 'command_execution' || typeof id !== 'string') return false;
  endAgentMessages(state);
  // An item may show up as started and then completed, or as completed only. Either way its
  // `tool_use` goes out once, ahead of the result.
  if (!state.codexToolUses.has(id)) {
    state.codexToolUses.add(id);
    const command = optionalText(item['command']) ?? '';
    sink({ type: 'tool_use', id, name: 'Bash', input: { command } });
  }
  if (completed) {
    // A numeric exit code decides alone: 0 with status `failed` is no error, 2 is one. The status
    // counts only when there is no such code.
    const isError = typeof exitCode === 'number' ? exitCode !== 0 : item['status'] === 'failed';
    const content = contentText(item['aggregated_output']);
    sink({ type: 'tool_result', toolUseId: id, content, isError });
  }
  return true;
}

/** Consecutive messages are items of their own: a line end keeps their texts apart. */
function readAgentMessage(item: JsonRecord, sink: AgentEventSink, state: CodexState): boolean {
  const { type, text } = item;
  if (type !== 'agent_message' || typeof text !== 'string' || !text) return false;
  // After `one`, the text `two\n` goes out as `\ntwo\n`; a following `three` stays as it is, since
  // a line end is already there.
  const runsOn =
    state.codexPreviousEventWasAgentMessage &&
    !state.codexLastAgentMessageEndedWithNewline &&
    !text.startsWith('\n');
  sink({ type: 'text_delta', delta: runsOn ? `\n${text}` : text });
  state.codexPreviousEventWasAgentMessage = true;
  state.codexLastAgentMessageEndedWithNewline = text.endsWith('\n');
  return true;
}

function endAgentMessages(state: CodexState): void {
  state.codexPreviousEventWasAgentMessage = false;
  state.codexLastAgentMessageEndedWithNewline = false;
}
