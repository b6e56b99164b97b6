import { randomUUID } from 'node:crypto';
import { agentSpan, artifactSummary, errorEvent, generation, toolSpan, trace } from './bodies.ts';
import type { RunTraceContext } from './trace-context.ts';

export interface IngestionEvent {
  id: string;
  type: string;
  timestamp: string;
  body: Record<string, unknown>;
}

/** One finished run as Langfuse's ingestion takes it; members without a value vanish in the JSON. */
export function buildTracePayload(context: RunTraceContext): IngestionEvent[] {
  const timestamp = new Date().toISOString();
  const events = (type: string, ...bodies: (Record<string, unknown> | undefined)[]) =>
    bodies
      .filter((body) => body !== undefined)
      .map((body): IngestionEvent => ({ id: randomUUID(), type, timestamp, body }));
  return [
    ...events('trace-create', trace(context)),
    ...events('span-create', agentSpan(context)),
    ...events('generation-create', generation(context)),
    ...events('span-create', ...context.tools.map((tool) => toolSpan(context, tool))),
    ...events('event-create', artifactSummary(context), errorEvent(context)),
  ];
}
