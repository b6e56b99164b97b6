import { testAgentConnection } from '../runtimes/connection-test/agent-test.ts';
import { isKnownModel, sanitizeCustomModel } from '../runtimes/model-cache.ts';
import { getAgentDef } from '../runtimes/registry.ts';
import { listProviderModels } from './checks/model-listing.ts';
import { testProviderConnection } from './checks/provider-test.ts';

export const agents = {
  listProviderModels,
  testProviderConnection,
  testAgentConnection,
  getAgentDef,
  isKnownModel,
  sanitizeCustomModel,
};
