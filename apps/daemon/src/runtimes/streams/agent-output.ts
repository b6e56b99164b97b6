import type { AgentDef, AgentEventSink, AgentOutput } from '../types.ts';
import { createClaudeStreamHandler } from './claude.ts';
import { createCopilotStreamHandler } from './copilot.ts';
import { createJsonEventStreamHandler } from './json-event-stream.ts';
import { createQoderStreamHandler } from './qoder.ts';

/**
 * The reader of an agent's output. None for plain agents, whose text needs no reading, and for
 * those that a protocol session drives.
 */
export function createAgentOutput(def: AgentDef, sink: AgentEventSink): AgentOutput | undefined {
  switch (def.streamFormat) {
    case 'claude-stream-json':
      return createClaudeStreamHandler(sink);
    case 'json-event-stream':
      return createJsonEventStreamHandler(def.eventParser ?? def.id, sink);
    case 'copilot-stream-json':
      return createCopilotStreamHandler(sink);
    case 'qoder-stream-json':
      return createQoderStreamHandler(sink);
    default:
      return undefined;
  }
}
