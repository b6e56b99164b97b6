/*
 * Turns the JSON lines that the agent prints into agent events for one sink. `feed` makes text of
 * each chunk, the line reader cuts it into values, and `readRecord` picks a branch by the record's
 * `type`; records of another type go out unchanged as `raw`. Between calls the handler carries an
 * unfinished character, the line reader and whether thinking has begun, so each output stream
 * needs a handler of its own.
 */
import { StringDecoder } from 'node:string_decoder';
import { isRecord, recordsOf, textOf, withoutUndefined } from '@vantrel/platform/records';
import type { AgentEventSink, AgentOutput } from '../types.ts';
import { numberOrNull, optionalText, recordOrNull, textOrNull } from './fields.ts';
import { createJsonLineReader } from './lines.ts';

type JsonRecord = Record<string, unknown>;

interface QoderStream {
  sink: AgentEventSink;
  /**
   * Set by the first thinking block and not reset afterwards, so a single `thinking_start`
   * precedes the thinking of all messages in the stream.
   */
  thinkingStarted: boolean;
}

interface QoderOutput extends AgentOutput {
  feed(chunk: string | Uint8Array): void;
}

/** Reads Qoder CLI's stream-json output, as text or as UTF-8 bytes. */
export function createQoderStreamHandler(sink: AgentEventSink): QoderOutput {
  const stream: QoderStream = { sink, thinkingStarted: false };
  // A chunk of bytes can end inside a character. The decoder holds the incomplete bytes back: `é`
  // split into C3 and A9 gives nothing first and `é` with the second chunk.
  const decoder = new StringDecoder('utf8');
  const lines = createJsonLineReader(
    (value, line) => {
      // An array is passed on as raw text, while a bare number or string gives no event.
      if (isRecord(value)) readRecord(stream, value, line);
      else if (Array.isArray(value)) sink({ type: 'raw', line });
    },
    (line) => sink({ type: 'raw', line }),
  );
  return {
    feed: (chunk) => lines.feed(typeof chunk === 'string' ? chunk : decoder.write(chunk)),
    flush() {
      // Bytes still held by the decoder must reach the reader before its own flush, or the last
      // line would lack them.
      lines.feed(decoder.end());
      lines.flush();
    },
  };
}

function readRecord(stream: QoderStream, record: JsonRecord, line: string): void {
  const { type, subtype, message } = record;
  if (type === 'system' && subtype === 'init') {
    stream.sink(
      withoutUndefined({
        type: 'status',
        label: 'initializing',
        model: optionalText(record['model']),
        sessionId: optionalText(record['session_id']),
        qodercliVersion: optionalText(record['qodercli_version']),
      }),
    );
  } else if (type === 'assistant' && isRecord(message)) {
    const saidSomething = readMessage(stream, message['content']);
    // An error is reported only when the message held no text. Thinking alone does not count as
    // text, so the error still goes out after it.
    if (record['error'] && !saidSomething) {
      stream.sink({ type: 'error', message: messageFromError(record['error']), raw: line });
    }
  } else if (type === 'result') {
    readResult(stream.sink, record, line);
  } else {
    stream.sink({ type: 'raw', line });
  }
}

/** Answers whether the message held text. */
function readMessage(stream: QoderStream, content: unknown): boolean {
  if (typeof content === 'string') {
    stream.sink({ type: 'text_delta', delta: content });
    return true;
  }
  let saidSomething = false;
  for (const block of recordsOf(content)) {
    // Text is taken from a block whatever its `type` and comes before thinking: a block with both
    // gives only a `text_delta`.
    const text = textOf(block['text']);
    const thinking = block['type'] === 'thinking' ? textOf(block['thinking']) : undefined;
    if (text) {
      saidSomething = true;
      stream.sink({ type: 'text_delta', delta: text });
    } else if (thinking) {
      if (!stream.thinkingStarted) stream.sink({ type: 'thinking_start' });
      stream.thinkingStarted = true;
      stream.sink({ type: 'thinking_delta', delta: thinking });
    }
  }
  return saidSomething;
}

function readResult(sink: AgentEventSink, record: JsonRecord, line: string): void {
  // Usage goes out for failed runs too, and before the error event.
  const isError = Boolean(record['is_error']);
  sink(
    withoutUndefined({
      type: 'usage',
      usage: recordOrNull(record['usage']),
      modelUsage: record['modelUsage'],
      costUsd: numberOrNull(record['total_cost_usd']),
      durationMs: numberOrNull(record['duration_ms']),
      stopReason: textOrNull(record['stop_reason']),
      isError,
    }),
  );
  if (isError) sink({ type: 'error', message: messageFromResult(record), raw: line });
}

function messageFromError(error: unknown): string {
  const message = isRecord(error) ? optionalText(error['message']) : textOf(error);
  return message ?? 'Unknown Qoder error';
}

function messageFromResult(record: JsonRecord): string {
  const { error } = record;
  // The first source that holds text wins, from the most specific to the final result. With none
  // of them, a `stop_reason` of `max_turns` gives `Qoder run failed: max_turns`.
  const message =
    textOf(error) ??
    (isRecord(error) ? textOf(error['message']) : undefined) ??
    textOf(record['message']) ??
    textOf(record['result']);
  if (message) return message;
  const stopReason = textOf(record['stop_reason']);
  return stopReason ? `Qoder run failed: ${stopReason}` : 'Qoder run failed';
}
