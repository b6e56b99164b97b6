import { extractFromMessage } from '../../memory/extraction/extract-from-message.ts';
import { extractWithLLM } from '../../memory/extraction/extract-with-llm.ts';
import type { DaemonPaths } from '../../startup/folders.ts';
import type { ChatRequest } from './chat-request.ts';

/** Notes what the message states of its user, before this turn's own prompt is composed. */
export async function rememberMessage(paths: DaemonPaths, { message }: ChatRequest): Promise<void> {
  if (!message.trim()) return;
  try {
    await extractFromMessage(paths.RUNTIME_DATA_DIR, message);
  } catch (error) {
    console.error('[memory] extractFromMessage failed', error);
  }
}

/** Looks through a finished exchange for more to remember. Nobody waits for it. */
export function rememberExchange(
  paths: DaemonPaths,
  { message, agentId }: ChatRequest,
  answer: string,
): void {
  void extractWithLLM(
    paths.RUNTIME_DATA_DIR,
    { userMessage: message, assistantMessage: answer },
    { projectRoot: paths.PROJECT_ROOT, chatAgentId: agentId },
  ).catch((error: unknown) => console.error('[memory-llm] background failed', error));
}
