/*
 * Turns Claude Code's JSON lines into agent events. Each line is parsed and passed to readRecord,
 * which chooses by the record's type. Content can come twice, first in pieces through
 * readStreamEvent and then in a whole message through readWholeMessage. The shared ClaudeStream
 * object remembers what was already announced, so that the second telling adds only what is new.
 * Tool input is gathered piece by piece and announced when its block closes, whereas text and
 * thinking go out at once.
 */
import { isRecord, parseJson } from '@vantrel/platform/records';
import type { AgentEventSink, AgentOutput } from '../types.ts';
import { numberOrNull, recordOrNull, textOrNull } from './fields.ts';
import { createJsonLineReader } from './lines.ts';

type JsonRecord = Record<string, unknown>;

interface OpenBlock {
  type: unknown;
  name: string | null;
  id: string | null;
  /** The tool input's JSON text, as far as it has arrived. */
  input: string;
}

interface ClaudeStream {
  sink: AgentEventSink;
  /**
   * The message that the stream events now belong to, as they carry only a block index themselves.
   */
  messageId: string | null;
  /**
   * Keyed by message id and block index, such as "m1:2", because the indexes are reused from
   * message to message.
   */
  openBlocks: Map<string, OpenBlock>;
  /** Tool calls announced from partial messages; the whole message repeats them. */
  streamedCalls: Set<string>;
  /** Messages whose text came piece by piece; the whole message repeats it. */
  streamedMessages: Set<string>;
}

/** Reads Claude Code's stream-json output, with or without partial messages. */
export function createClaudeStreamHandler(sink: AgentEventSink): AgentOutput {
  const stream: ClaudeStream = {
    sink,
    messageId: null,
    openBlocks: new Map(),
    streamedCalls: new Set(),
    streamedMessages: new Set(),
  };
  return createJsonLineReader(
    (value) => {
      // JSON that is no record, such as 42, is dropped without an event; only lines that aren't
      // JSON become raw.
      if (isRecord(value)) readRecord(stream, value);
    },
    (line) => sink({ type: 'raw', line }),
  );
}

function readRecord(stream: ClaudeStream, record: JsonRecord): void {
  const { sink } = stream;
  const { type, subtype, event, message } = record;
  if (type === 'system' && subtype === 'init') {
    sink({
      type: 'status',
      label: 'initializing',
      model: textOrNull(record['model']),
      sessionId: textOrNull(record['session_id']),
    });
  } else if (type === 'system' && subtype === 'status') {
    // The record's own status is the label if it has one.
    sink({ type: 'status', label: textOrNull(record['status']) ?? 'working' });
  } else if (type === 'system' && subtype === 'api_retry') {
    sink({ type: 'status', label: 'retrying' });
  } else if (type === 'stream_event' && isRecord(event)) {
    readStreamEvent(stream, event);
  } else if (type === 'assistant' && isRecord(message) && Array.isArray(message['content'])) {
    readWholeMessage(stream, message, message['content'].filter(isRecord));
  } else if (type === 'user' && isRecord(message) && Array.isArray(message['content'])) {
    for (const block of message['content'].filter(isRecord)) readToolResult(sink, block);
  } else if (type === 'result') {
    sink({
      type: 'usage',
      usage: recordOrNull(record['usage']),
      costUsd: numberOrNull(record['total_cost_usd']),
      durationMs: numberOrNull(record['duration_ms']),
      stopReason: textOrNull(record['stop_reason']),
    });
  }
}

function readStreamEvent(stream: ClaudeStream, event: JsonRecord): void {
  // Built from the id before this event changes it; "message_start" is the one that does, and it
  // doesn't use the key.
  const key = `${stream.messageId ?? 'anon'}:${event['index']}`;
  const { message, content_block: block, delta, ttft_ms: ttftMs } = event;
  switch (event['type']) {
    case 'message_start':
      stream.messageId = isRecord(message) ? textOrNull(message['id']) : null;
      if (typeof ttftMs === 'number') stream.sink({ type: 'status', label: 'streaming', ttftMs });
      break;
    case 'content_block_start':
      if (!isRecord(block)) break;
      stream.openBlocks.set(key, {
        type: block['type'],
        name: textOrNull(block['name']),
        id: textOrNull(block['id']),
        input: '',
      });
      if (block['type'] === 'thinking') stream.sink({ type: 'thinking_start' });
      break;
    case 'content_block_delta':
      // The block may be unknown here. Text and thinking don't need it, so they are reported even
      // when no start was seen.
      if (isRecord(delta)) readDelta(stream, stream.openBlocks.get(key), delta);
      break;
    case 'content_block_stop':
      closeBlock(stream, stream.openBlocks.get(key));
      stream.openBlocks.delete(key);
      break;
  }
}

function readDelta(stream: ClaudeStream, block: OpenBlock | undefined, delta: JsonRecord): void {
  const { type, text, thinking, partial_json: json } = delta;
  if (type === 'text_delta' && typeof text === 'string') {
    // A message without an id can't be matched with its whole form, so there is nothing to
    // remember.
    if (stream.messageId !== null) stream.streamedMessages.add(stream.messageId);
    stream.sink({ type: 'text_delta', delta: text });
  } else if (type === 'thinking_delta' && typeof thinking === 'string') {
    if (stream.messageId !== null) stream.streamedMessages.add(stream.messageId);
    stream.sink({ type: 'thinking_delta', delta: thinking });
  } else if (type === 'input_json_delta' && typeof json === 'string') {
    // A single piece such as {"path": isn't valid JSON, so the pieces are joined and parsed only
    // when the block closes.
    if (block?.type === 'tool_use') block.input += json;
  }
}

function closeBlock(stream: ClaudeStream, block: OpenBlock | undefined): void {
  // A call without an id is left to the whole message too, which couldn't be matched with it
  // otherwise.
  if (block?.type !== 'tool_use' || block.id === null) return;
  const input = parseJson(block.input);
  // Blank or broken: the whole message announces this call with its own input.
  if (input === undefined) return;
  // Remembered so that the whole message skips this call.
  stream.streamedCalls.add(block.id);
  stream.sink({ type: 'tool_use', id: block.id, name: block.name, input });
}

function readWholeMessage(stream: ClaudeStream, message: JsonRecord, blocks: JsonRecord[]): void {
  const id = textOrNull(message['id']);
  // Later stream events are then filed under this message. For a block still open in the same
  // message the key stays as it was.
  if (id !== null) stream.messageId = id;
  const alreadyStreamed = id !== null && stream.streamedMessages.has(id);
  for (const block of blocks) {
    const { type, text, thinking } = block;
    if (type === 'tool_use') {
      const callId = textOrNull(block['id']);
      // The delete both asks and forgets: it answers true if the call was announced from its
      // pieces, and the mark is used up by that.
      if (callId !== null && stream.streamedCalls.delete(callId)) continue;
      const input = block['input'] ?? null;
      stream.sink({ type: 'tool_use', id: callId, name: textOrNull(block['name']), input });
      // Without this, the block's later stop would find the complete input and announce the call a
      // second time.
      forgetOpenCall(stream, callId);
      continue;
    }
    // Stands after the tool calls on purpose: a message that was streamed may still hold calls
    // that weren't announced.
    if (alreadyStreamed) continue;
    if (type === 'text' && typeof text === 'string' && text) {
      stream.sink({ type: 'text_delta', delta: text });
    } else if (type === 'thinking' && typeof thinking === 'string' && thinking) {
      stream.sink({ type: 'thinking_delta', delta: thinking });
    }
  }
}

/** The whole message may come before the stream closes the call's block: it's announced once. */
function forgetOpenCall({ openBlocks }: ClaudeStream, callId: string | null): void {
  // Blocks are keyed by index and not by call, so they have to be searched. A Map allows entries
  // to be deleted while it is walked.
  for (const [key, block] of openBlocks) {
    if (callId !== null && block.id === callId) openBlocks.delete(key);
  }
}

function readToolResult(sink: AgentEventSink, block: JsonRecord): void {
  // The content of a user message may hold other blocks, which give no event.
  if (block['type'] !== 'tool_result') return;
  const content = stringifyToolResult(block['content']);
  sink({
    type: 'tool_result',
    toolUseId: textOrNull(block['tool_use_id']),
    ...(content !== undefined && { content }),
    isError: Boolean(block['is_error']),
  });
}

/**
 * Gives text for any content but a missing one, which stays undefined so that the event can leave
 * the field out. Parts of a list are put on lines of their own, those that aren't text as JSON: a
 * text "done" and an image become "done", a line break and the image's JSON.
 */
function stringifyToolResult(content: unknown): string | undefined {
  if (typeof content === 'string' || content === undefined) return content;
  if (!Array.isArray(content)) return JSON.stringify(content);
  return content
    .map((part: unknown) =>
      isRecord(part) && part['type'] === 'text' ? String(part['text'] ?? '') : JSON.stringify(part),
    )
    .join('\n');
}
