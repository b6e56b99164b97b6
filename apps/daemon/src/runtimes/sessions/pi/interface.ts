/*
 * Answers the questions that pi's extensions put to a user, so that a turn without one can go on.
 * A request that expects a reply gets one JSON line carrying its own id, with the fields that
 * automaticAnswer picks.
 */
import type { Writable } from 'node:stream';
import { isRecord, textOf } from '@vantrel/platform/records';

/** Interface requests that only show something. */
const FIRE_AND_FORGET_METHODS: readonly unknown[] = [
  'setStatus',
  'setWidget',
  'notify',
  'setTitle',
  'set_editor_text',
];

/** Answers pi's question to its user, who isn't there; pi waits until somebody does. */
export function replyExtensionUi(stdin: Writable, request: Record<string, unknown>): void {
  const { id, method } = request;
  // Only null and undefined count as no id, so an id of 0 is still answered.
  if (id === null || id === undefined || FIRE_AND_FORGET_METHODS.includes(method)) return;
  if (!stdin.writable) return;
  const reply = { type: 'extension_ui_response', id, ...automaticAnswer(request) };
  stdin.write(`${JSON.stringify(reply)}\n`);
}

function automaticAnswer(request: Record<string, unknown>): Record<string, unknown> {
  if (request['method'] === 'confirm') return { confirmed: true };
  const { params } = request;
  const options = (isRecord(params) ? params['options'] : undefined) ?? request['options'];
  // Without options there is nothing to pick, as with a free input, so the question is cancelled.
  if (!Array.isArray(options) || options.length === 0) return { cancelled: true };
  const first: unknown = options[0];
  if (typeof first === 'string') return { value: first };
  if (!isRecord(first)) return { value: '' };
  // The label wins over the value: { label: 'A', value: 'a' } is answered with 'A'.
  return { value: textOf(first['label']) ?? textOf(first['value']) ?? '' };
}
