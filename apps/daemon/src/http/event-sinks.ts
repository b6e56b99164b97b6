/** An event for the open streams of a project; `type` becomes the stream's event name. */
export type ProjectEvent = { type: string } & Record<string, unknown>;
export type ProjectEventSink = (event: ProjectEvent) => unknown;
export type ChatAgentEventSink = (payload: Record<string, unknown>) => unknown;

export interface EventSinks {
  /** Run id to the sink that puts events onto that run's stream. */
  activeChatAgentEventSinks: Map<string, ChatAgentEventSink>;
  /** Project id to the sinks of its open event streams. */
  activeProjectEventSinks: Map<string, Set<ProjectEventSink>>;
  /** False when nobody follows the project. */
  emitProjectEvent(projectId: string, event: ProjectEvent): boolean;
  emitChatAgentEvent(runId: string, payload: Record<string, unknown>): unknown;
}

export function createEventSinks(): EventSinks {
  const activeChatAgentEventSinks = new Map<string, ChatAgentEventSink>();
  const activeProjectEventSinks = new Map<string, Set<ProjectEventSink>>();
  return {
    activeChatAgentEventSinks,
    activeProjectEventSinks,
    emitProjectEvent(projectId, event) {
      const sinks = activeProjectEventSinks.get(projectId);
      if (!sinks?.size) return false;
      // A copy, since a sink may leave while the event goes round.
      for (const sink of [...sinks]) {
        try {
          sink(event);
        } catch {
          // A stream that can't take an event is gone; the others still get theirs.
          sinks.delete(sink);
        }
      }
      if (sinks.size === 0) activeProjectEventSinks.delete(projectId);
      return true;
    },
    emitChatAgentEvent(runId, payload) {
      const sink = activeChatAgentEventSinks.get(runId);
      return sink ? sink(payload) : false;
    },
  };
}
