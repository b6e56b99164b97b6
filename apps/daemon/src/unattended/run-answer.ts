import type { RunRecord } from '../runs/run-record.ts';
import { spokenText } from '../runs/spoken-text.ts';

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
