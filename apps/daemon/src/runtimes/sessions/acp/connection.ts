import type { ChildProcess } from 'node:child_process';
import { isRecord } from '@vantrel/platform/records';
import { createJsonLineStream, feedFrom } from '../json-lines.ts';

export const ACP_PROTOCOL_VERSION = 1;

export type RpcId = number | string;

export interface AcpClientInfo {
  name: string;
  version: string;
}

/** One side of JSON-RPC 2.0 over an agent's standard streams, a message a line. */
export interface AcpConnection {
  /** Writes a request and gives its id; ids count from 1. */
  request(method: string, params: Record<string, unknown>): number;
  answer(id: RpcId, result: Record<string, unknown>): void;
  /** Tells the agent that the daemon doesn't know what it asked for. */
  refuse(id: RpcId): void;
  /** Handles a last line without its line feed. */
  flush(): void;
  closeInput(): void;
}

export interface AcpConnectionHandlers {
  onMessage(message: Record<string, unknown>, line: string): void;
  onInputFailure(text: string): void;
}

export function connectAcp(child: ChildProcess, handlers: AcpConnectionHandlers): AcpConnection {
  const { stdin, stdout } = child;
  if (!stdin || !stdout) {
    throw new Error('ACP child process must expose stdin and stdout streams');
  }
  const lines = createJsonLineStream((message, line) => {
    if (isRecord(message)) handlers.onMessage(message, line);
  });
  feedFrom(stdout, lines);
  stdin.on('error', (error) => handlers.onInputFailure(`stdin error: ${error.message}`));

  const write = (message: Record<string, unknown>) => {
    // Input that is already closed belongs to a process that is ending, which its own events tell.
    if (!stdin.writable) return;
    stdin.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`, (error) => {
      if (error) handlers.onInputFailure(`stdin write failed: ${error.message}`);
    });
  };
  let lastId = 0;
  return {
    request(method, params) {
      lastId += 1;
      write({ id: lastId, method, params });
      return lastId;
    },
    answer: (id, result) => write({ id, result }),
    refuse: (id) => write({ id, error: { code: -32601, message: 'Method not found' } }),
    flush: () => lines.flush(),
    closeInput: () => stdin.end(),
  };
}

export function initializeParams(clientInfo: AcpClientInfo): Record<string, unknown> {
  return {
    protocolVersion: ACP_PROTOCOL_VERSION,
    clientCapabilities: { terminal: false },
    clientInfo,
  };
}

/** The id of a request that the agent makes of the daemon; notifications have none. */
export function agentRequestId(message: Record<string, unknown>): RpcId | undefined {
  const { id, method } = message;
  if (typeof method !== 'string') return undefined;
  return typeof id === 'number' || typeof id === 'string' ? id : undefined;
}

export interface RpcFailure {
  id: unknown;
  code: unknown;
  text: string;
}

/** An error reply, or undefined when the message is none. */
export function rpcFailure(message: Record<string, unknown>): RpcFailure | undefined {
  const { id, error } = message;
  if (!isRecord(error)) return undefined;
  return { id, code: error['code'], text: rpcErrorMessage(id, error) };
}

function rpcErrorMessage(id: unknown, error: Record<string, unknown>): string {
  const { message, code } = error;
  const reason =
    typeof message === 'string'
      ? message
      : typeof code === 'number'
        ? String(code)
        : 'json-rpc error';
  return typeof id === 'number' ? `json-rpc id ${id}: ${reason}` : reason;
}

/** Some agents report internal errors for requests that nobody waits for. */
export function isStrayFailure(failure: RpcFailure, awaitedId: number | undefined): boolean {
  return failure.code === -32603 && failure.id !== awaitedId;
}
