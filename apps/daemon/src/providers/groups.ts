/*
 * Gathers what the provider routes need from the checks and runtimes. The three checks are
 * imported inside functions given to onDemand, so loading this module doesn't load theirs; the
 * model helpers and getAgentDef are imported directly.
 */
import { onDemand } from '@vantrel/platform/on-demand';
import { isKnownModel, sanitizeCustomModel } from '../runtimes/model-cache.ts';
import { getAgentDef } from '../runtimes/registry.ts';

export const agents = {
  listProviderModels: onDemand(
    async () => (await import('./checks/model-listing.ts')).listProviderModels,
  ),
  testProviderConnection: onDemand(
    async () => (await import('./checks/provider-test.ts')).testProviderConnection,
  ),
  testAgentConnection: onDemand(
    async () => (await import('../runtimes/connection-test/agent-test.ts')).testAgentConnection,
  ),
  getAgentDef,
  isKnownModel,
  sanitizeCustomModel,
};
