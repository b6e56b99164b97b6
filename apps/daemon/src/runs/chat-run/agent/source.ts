import type { ChildProcess } from 'node:child_process';
import type { AgentEvent } from '@vantrel/contracts/agent-events';
import { attachAcpSession } from '../../../runtimes/sessions/acp/session.ts';
import { attachPiRpcSession } from '../../../runtimes/sessions/pi/session.ts';
import { createAgentOutput } from '../../../runtimes/streams/agent-output.ts';
import type { AgentOutput, AgentSessionHandle } from '../../../runtimes/types.ts';
import type { LaunchPlan } from './launch-plan.ts';
import type { AgentReport } from './report.ts';

/** What understands one agent process: a reader of its output, or a session that drives it. */
export interface AgentSource {
  output?: AgentOutput;
  session?: AgentSessionHandle;
}

export function openAgentSource(
  child: ChildProcess,
  plan: LaunchPlan,
  report: AgentReport,
  uploadRoot: string,
): AgentSource {
  const { def, prompt, cwd, model, images, mcpServers } = plan;
  const send = (...[channel, data]: ['agent', AgentEvent] | ['error', { message: string }]) => {
    if (channel === 'agent') report.event(data);
    else report.sessionFailure(data.message);
  };
  switch (def.streamFormat) {
    case 'acp-json-rpc':
      return { session: attachAcpSession({ child, prompt, cwd, model, mcpServers, send }) };
    case 'pi-rpc': {
      const imagePaths = def.supportsImagePaths ? images : [];
      return {
        session: attachPiRpcSession({ child, prompt, model, send, imagePaths, uploadRoot }),
      };
    }
    default:
      return {
        output: createAgentOutput(def, (event) => report.event(event)) ?? {
          feed: (text) => report.plainText(text),
          flush() {},
        },
      };
  }
}
