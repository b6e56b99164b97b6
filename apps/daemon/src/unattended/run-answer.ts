import { isRecord, textOf } from '@vantrel/platform/records';
import type { RunRecord } from '../runs/run-record.ts';

const MAX_ANSWER_CHARS = 200_000;

/**
 * Gathers what the agent says, since a run's log keeps its newest events only. Gives a function
 * that tells the text so far.
 */
export function followAnswer(run: Pick<RunRecord, 'clients'>): () => string {
  let answer = '';
  run.clients.add({
    send(event, data) {
      if (answer.length < MAX_ANSWER_CHARS) {
        answer = (answer + spokenText(event, data)).slice(0, MAX_ANSWER_CHARS);
      }
    },
    end() {},
    cleanup() {},
  });
  return () => answer;
}

function spokenText(event: string, data: unknown): string {
  if (!isRecord(data)) return '';
  const { type, delta, chunk } = data;
  if (event === 'agent' && type === 'text_delta') return textOf(delta) ?? '';
  // Agents that print plain text.
  return event === 'stdout' ? (textOf(chunk) ?? '') : '';
}
