/*
 * Folds the events of one answer into blocks in their original order. Text or thinking gathers in
 * a buffer until the kind changes, a tool event or a thinking status comes, or the events end.
 * Other kinds and values that are not records are skipped without breaking the run.
 */
import { isRecord } from '@vantrel/platform/records';

export type TranscriptBlock =
  | { type: 'text'; text: string }
  | { type: 'thinking'; thinking: string }
  | { type: 'tool_use'; id: unknown; name: unknown; input: unknown }
  | { type: 'tool_result'; toolUseId: unknown; content: string; isError: boolean };

/** Joins the pieces in which an answer was streamed. */
export function coalesceBlocks(events: readonly unknown[]): TranscriptBlock[] {
  const blocks: TranscriptBlock[] = [];
  let open: 'text' | 'thinking' | undefined;
  let buffer = '';

  const close = () => {
    if (buffer && open === 'text') blocks.push({ type: 'text', text: buffer });
    if (buffer && open === 'thinking') blocks.push({ type: 'thinking', thinking: buffer });
    open = undefined;
    buffer = '';
  };

  for (const event of events.filter(isRecord)) {
    const { kind, text } = event;
    if ((kind === 'text' || kind === 'thinking') && typeof text === 'string') {
      if (open !== kind) close();
      open = kind;
      buffer += text;
    } else if (kind === 'tool_use') {
      close();
      // A missing input becomes null, because JSON would drop an undefined one together with its
      // key.
      const { id, name, input = null } = event;
      blocks.push({ type: 'tool_use', id, name, input });
    } else if (kind === 'tool_result') {
      close();
      const { toolUseId, content, isError } = event;
      blocks.push({
        type: 'tool_result',
        toolUseId,
        content: plainText(content),
        isError: Boolean(isError),
      });
    } else if (kind === 'status' && event['label'] === 'thinking') {
      // Two thoughts in a row have the same kind, so this status is the only thing that keeps them
      // apart.
      close();
    }
  }
  close();
  return blocks;
}

function plainText(content: unknown): string {
  if (content === undefined || content === null) return '';
  return typeof content === 'object' ? JSON.stringify(content) : String(content);
}
