/*
 * Translates the JSON lines of a Copilot run into agent events, one record at a time and without
 * memory between them. A line that isn't JSON is passed on as `raw`, whereas JSON that is no
 * record, or a record of an unlisted type, is dropped silently. Most details sit under `data`, but
 * the closing `result` keeps its fields on the record itself.
 */
import { isRecord, recordOf, textOf } from '@vantrel/platform/records';
import type { AgentEventSink, AgentOutput } from '../types.ts';
import { contentText, numberOrNull, recordOrNull, textOrNull } from './fields.ts';
import { createJsonLineReader } from './lines.ts';

/** Reads GitHub Copilot CLI's JSON output. Whole messages repeat the streamed text: unused. */
export function createCopilotStreamHandler(sink: AgentEventSink): AgentOutput {
  return createJsonLineReader(
    (value) => {
      if (isRecord(value)) readRecord(value, sink);
    },
    (line) => sink({ type: 'raw', line }),
  );
}

function readRecord(record: Record<string, unknown>, sink: AgentEventSink): void {
  const data = recordOf(record['data']);
  const { deltaContent } = data;
  switch (record['type']) {
    case 'session.tools_updated': {
      const model = textOf(data['model']);
      // The status is sent for the model's sake: an update without one gives no event.
      if (model) sink({ type: 'status', label: 'initializing', model });
      break;
    }
    case 'assistant.turn_start':
      sink({ type: 'status', label: 'streaming' });
      break;
    case 'assistant.reasoning_delta':
      if (typeof deltaContent === 'string') sink({ type: 'thinking_delta', delta: deltaContent });
      break;
    case 'assistant.message_delta':
      if (typeof deltaContent === 'string') sink({ type: 'text_delta', delta: deltaContent });
      break;
    case 'tool.execution_start':
      sink({
        type: 'tool_use',
        id: textOrNull(data['toolCallId']),
        name: textOrNull(data['toolName']),
        input: data['arguments'] ?? null,
      });
      break;
    case 'tool.execution_complete':
      // Success is assumed unless the record says `false` outright, so a missing flag is not an
      // error.
      sink({
        type: 'tool_result',
        toolUseId: textOrNull(data['toolCallId']),
        content: stringifyResult(data['result']),
        isError: data['success'] === false,
      });
      break;
    case 'session.error': {
      const message = textOf(data['message']);
      if (message) sink({ type: 'error', message });
      break;
    }
    case 'result': {
      const usage = recordOrNull(record['usage']);
      // Either sign of success is enough: exit code 0 without a `success` field counts as
      // completed.
      const completed = record['success'] === true || record['exitCode'] === 0;
      // Goes out even when `usage` is null, because this event also carries the stop reason.
      sink({
        type: 'usage',
        usage,
        stopReason: completed ? 'completed' : 'error',
        durationMs: numberOrNull(usage?.['sessionDurationMs']),
      });
      break;
    }
  }
}

function stringifyResult(result: unknown): string {
  if (!isRecord(result)) return contentText(result);
  // The short `content` wins over `detailedContent`, even as an empty string, since `??` passes
  // over null only. A record with neither is shown whole as JSON.
  return (
    textOrNull(result['content']) ?? textOrNull(result['detailedContent']) ?? JSON.stringify(result)
  );
}
