/*
 * Runs relayEvents over provider streams written out as text and compares the events it yields.
 * `relayed` cuts the text into small chunks of bytes and `shortly` reduces each event to a string,
 * so a case is just protocol, stream and expected strings. A last test feeds it streams whose
 * frame never ends.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ProviderProtocol } from '../protocols.ts';
import { type RelayEvent, relayEvents } from './relay-events.ts';

/** The events as short texts; the stream arrives in chunks of `size` bytes. */
async function relayed(protocol: ProviderProtocol, text: string, size = 5): Promise<string[]> {
  // Cut by bytes, not characters: "ü" takes two bytes and "😀" four, so a chunk can end inside a
  // character and the reader must carry the rest over.
  const bytes = Buffer.from(text);
  async function* chunks() {
    for (let at = 0; at < bytes.length; at += size) yield bytes.subarray(at, at + size);
  }
  const said: string[] = [];
  for await (const event of relayEvents(protocol, chunks())) said.push(shortly(event));
  return said;
}

/**
 * A delta is its own text, the end is "." and an error starts with "! ".
 */
function shortly(event: RelayEvent): string {
  if (event.type === 'delta') return event.delta;
  return event.type === 'end' ? '.' : `! ${event.message}`;
}

/**
 * Frames end their lines with CRLF, while some cases below write a bare LF; both must work. The
 * event line is left out when no name is given.
 */
const frame = (data: unknown, event = '') =>
  `${event && `event: ${event}\r\n`}data: ${JSON.stringify(data)}\r\n\r\n`;

test('every provider says the same in its own way', async () => {
  const openAi = (content: string) => frame({ choices: [{ delta: { content } }] });
  const gemini = (text: string, extra = {}) =>
    frame({ candidates: [{ content: { parts: [{ text }] }, ...extra }] });
  // Thinking deltas, empty deltas and broken JSON yield no event and don't stop the stream. "." is
  // expected only where the stream has an explicit end mark, such as "message_stop", "[DONE]" or
  // `done`. Google's MAX_TOKENS finish adds nothing, whereas SAFETY adds an error after the text
  // already sent.
  const cases: [ProviderProtocol, string, string[]][] = [
    [
      'anthropic',
      frame({ type: 'message_start' }, 'message_start') +
        frame({ delta: { text: 'Grüße' } }, 'content_block_delta') +
        frame({ delta: { thinking: 'hm' } }, 'content_block_delta') +
        frame({}, 'message_stop'),
      ['Grüße', '.'],
    ],
    ['anthropic', frame({ type: 'error', error: { message: 'busy' } }), ['! busy']],
    ['anthropic', frame({}, 'error'), ['! Anthropic upstream error']],
    [
      'openai',
      `: hello\n\n${openAi('a')}${openAi('')}data: {oops\n\n${openAi('😀')}data:[DONE]`,
      ['a', '😀', '.'],
    ],
    ['azure', frame({ error: { message: 'busy' } }), ['! Azure error: busy']],
    ['openai', frame({ error: { code: 7 } }), ['! Provider error: {"code":7}']],
    ['openai', 'data: {"choices":\ndata: [{"text":"a"}]}', ['a']],
    ['google', gemini('a') + gemini('b', { finishReason: 'MAX_TOKENS' }), ['a', 'b']],
    [
      'google',
      gemini('a', { finishReason: 'SAFETY', finishMessage: 'Too hot' }),
      ['a', '! Gemini stopped the response (SAFETY) — Too hot.'],
    ],
    [
      'google',
      frame({ promptFeedback: { blockReason: 'OTHER' } }),
      ['! Gemini blocked the prompt (OTHER).'],
    ],
    [
      'ollama',
      '{"message":{"content":"a"}}\n\noops\n{"message":{"content":"b"}}\n{"done":true}',
      ['a', 'b', '.'],
    ],
    ['ollama', '{"error":"out of memory"}\n', ['! Ollama error: out of memory']],
  ];
  for (const [protocol, text, events] of cases) {
    assert.deepEqual(await relayed(protocol, text), events);
    // With one byte per chunk, each line break, field name and longer character is split, and the
    // events must stay the same.
    assert.deepEqual(await relayed(protocol, text, 1), events);
  }
});

test('a frame that never ends is given up', async () => {
  const long = 'x'.repeat(1024 * 1024);
  // The first piece is a line that never breaks; the second has whole data lines but never the
  // blank line that closes a frame.
  for (const piece of [long, `data: ${long}\n`]) {
    const chunk = Buffer.from(piece);
    async function* endless() {
      for (;;) yield chunk;
    }
    // The source is endless, so this settles only because relayEvents limits how much of a frame
    // it holds.
    await assert.rejects(relayEvents('openai', endless()).next(), /a frame without an end/);
  }
});
