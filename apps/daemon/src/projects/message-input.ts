/*
 * Builds a message for the store out of the loose record a client sent. Role and content are
 * required texts, the other fields are picked by name, and the id comes from the caller, so an
 * `id` in the input is ignored.
 */
import type { MessageInput } from '../store/messages.ts';

/** A message as a client sent it; raises when it lacks its role or its content. */
export function messageFrom(input: Record<string, unknown>, id: string): MessageInput {
  const { role, content } = input;
  if (typeof role !== 'string' || typeof content !== 'string') {
    throw new TypeError('a message needs the texts role and content');
  }
  // A number is kept as its text, 42 as '42'; other types, null included, become undefined instead
  // of raising.
  const text = (field: string) => {
    const value = input[field];
    return typeof value === 'string' || typeof value === 'number' ? String(value) : undefined;
  };
  const time = (field: string) => {
    const value = input[field];
    return typeof value === 'number' ? value : undefined;
  };
  return {
    id,
    role,
    content,
    agentId: text('agentId'),
    agentName: text('agentName'),
    runId: text('runId'),
    runStatus: text('runStatus'),
    lastRunEventId: text('lastRunEventId'),
    events: input['events'],
    attachments: input['attachments'],
    commentAttachments: input['commentAttachments'],
    producedFiles: input['producedFiles'],
    feedback: input['feedback'],
    startedAt: time('startedAt'),
    endedAt: time('endedAt'),
  };
}
