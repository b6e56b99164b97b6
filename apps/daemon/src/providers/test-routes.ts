/*
 * Serves the model list of a provider and the connection tests of providers and agents. Each route
 * picks a Check and gives it to answer, which runs it and turns the outcome into a response: a
 * string becomes a 400, a result goes out as JSON even when its ok is false, and an exception
 * becomes a 500. Blank text fields count as missing throughout. The signal handed to each check
 * aborts when the client's connection closes.
 */
import { failureMessage } from '@vantrel/platform/failure-text';
import { isRecord, recordOf } from '@vantrel/platform/records';
import type { Response, Router } from 'express';
import type { RouteContext } from '../context.ts';
import { chooseReasoning } from '../runtimes/model-cache.ts';
import { type ConnectionTestResult, elapsedSince } from './checks/result.ts';
import { isProviderProtocol, PROVIDER_PROTOCOLS, type ProviderProtocol } from './protocols.ts';

type TestContext = Pick<RouteContext, 'agents' | 'http'>;
type Body = Record<string, unknown>;
/** A result, or what is wrong with the request. */
type Check = (body: Body, signal: AbortSignal) => Promise<ConnectionTestResult> | string;

/** The checks of the Settings. One that finds a fault is answered like one that passes. */
export function registerConnectionTestRoutes(app: Router, { agents, http }: TestContext): void {
  const answer = async (
    response: Response,
    body: Body,
    check: Check,
    { tag, failed }: { tag: string; failed: string },
  ) => {
    try {
      // The call stands inside the try and await takes a bare string as well as a promise, so a
      // check that throws at once is caught like one that rejects.
      const result = await check(body, signalOfClient(response));
      if (typeof result === 'string') http.sendApiError(response, 400, 'BAD_REQUEST', result);
      else response.json(result);
    } catch (error) {
      // The cause goes to the log, while the client gets only the fixed text in failed.
      console.warn(`[${tag}] uncaught: ${failureMessage(error)}`);
      http.sendApiError(response, 500, 'INTERNAL', failed);
    }
  };

  const listModels: Check = (body, signal) => {
    const provider = readProvider(body);
    if (typeof provider === 'string') return provider;
    const { baseUrl, apiKey } = provider;
    if (!baseUrl || !apiKey) return 'baseUrl and apiKey are required';
    // baseUrl and apiKey are repeated after the spread because the test above has narrowed them to
    // strings, while provider still types them as possibly undefined.
    return agents.listProviderModels({ ...provider, baseUrl, apiKey, signal });
  };
  const testProvider: Check = (body, signal) => {
    const provider = readProvider(body);
    if (typeof provider === 'string') return provider;
    const { baseUrl, apiKey, model } = provider;
    if (!baseUrl || !apiKey || !model) return 'baseUrl, apiKey, and model are required';
    return agents.testProviderConnection({ ...provider, baseUrl, apiKey, model, signal });
  };
  const testAgent: Check = (body, signal) => {
    // Taken before anything else, so that a refused model id can report its latency too.
    const start = performance.now();
    const agentId = filled(body['agentId']);
    if (!agentId) return 'agentId is required';
    const def = agents.getAgentDef(agentId);
    // For an unknown agent this is undefined: the model given is ignored, and the agentId goes on
    // to testAgentConnection, which has to answer for it.
    const requested = def && filled(body['model']);
    // A model the agent knows is used as it came; any other has to pass sanitizeCustomModel.
    const model =
      def && requested && agents.isKnownModel(def, requested)
        ? requested
        : agents.sanitizeCustomModel(requested);
    // Only a model that was given and turned down ends here; a missing one goes on. A requested
    // model also implies a known agent, so def.name can be read.
    if (requested && !model) {
      return Promise.resolve({
        ok: false,
        kind: 'invalid_model_id',
        latencyMs: elapsedSince(start),
        model: requested.trim(),
        agentName: def.name,
        detail:
          'Invalid custom model id. Use a model id that starts with a letter or number and contains no spaces.',
      });
    }
    const reasoning = def && chooseReasoning(def, body['reasoning']);
    // Passed on only when it is a record; anything else is left out without an error.
    const { agentCliEnv } = body;
    return agents.testAgentConnection({
      agentId,
      model,
      reasoning,
      ...(isRecord(agentCliEnv) && { agentCliEnv }),
      signal,
    });
  };

  app.post('/api/provider/models', (request, response) =>
    answer(response, recordOf(request.body), listModels, {
      tag: 'provider:models',
      failed: 'Provider model discovery failed',
    }),
  );
  app.post('/api/test/connection', (request, response) => {
    const body = recordOf(request.body);
    // The mode is checked before the other fields, so a request without it gets this message
    // whatever else it lacks.
    switch (body['mode']) {
      case 'provider':
        return answer(response, body, testProvider, {
          tag: 'test:provider',
          failed: 'Connection test failed',
        });
      case 'agent':
        return answer(response, body, testAgent, {
          tag: 'test:agent',
          failed: 'Agent test failed',
        });
      default:
        return http.sendApiError(
          response,
          400,
          'BAD_REQUEST',
          'mode must be one of provider|agent',
        );
    }
  });
}

/**
 * Only protocol is certain to be present; each caller must check the fields it needs.
 */
interface GivenProvider {
  protocol: ProviderProtocol;
  baseUrl: string | undefined;
  apiKey: string | undefined;
  model: string | undefined;
  apiVersion: string | undefined;
}

/**
 * Returns a string with the complaint for an unknown protocol, which callers tell apart by typeof
 * and return as their own result.
 */
function readProvider(body: Body): GivenProvider | string {
  const { protocol } = body;
  if (!isProviderProtocol(protocol)) {
    return `protocol must be one of ${PROVIDER_PROTOCOLS.join('|')}`;
  }
  return {
    protocol,
    baseUrl: filled(body['baseUrl']),
    apiKey: filled(body['apiKey']),
    model: filled(body['model']),
    apiVersion: filled(body['apiVersion']),
  };
}

/** The text as it came, unless it is blank. */
const filled = (value: unknown) =>
  typeof value === 'string' && value.trim() !== '' ? value : undefined;

/** Fires when the client leaves, so that nothing goes on testing for nobody. */
function signalOfClient(response: Response): AbortSignal {
  const gone = new AbortController();
  // 'close' also comes after a normal answer, when the check has already settled and the abort has
  // nothing left to stop.
  response.once('close', () => gone.abort());
  return gone.signal;
}
