/*
 * Registers this daemon with authorisation servers and keeps the resulting clients in one JSON
 * file in the data folder. A sign-in asks by issuer and redirect URI and gets the cached client,
 * or a newly registered one that is then added to the file. Changes go through `changeClients`,
 * which takes them in turn, while a lookup reads the file directly.
 */
import { join } from 'node:path';
import { type FetchedResponse, fetchWithin } from '@vantrel/platform/fetch-within';
import { inTurn } from '@vantrel/platform/in-turn';
import { nodeHttp } from '@vantrel/platform/node-http';
import { readPrivateJson, writePrivateJson } from '@vantrel/platform/private-json';
import { isRecord, listOf, recordOf, textOf } from '@vantrel/platform/records';
import { type AuthServer, REQUEST_LIMITS } from './metadata.ts';

/** This daemon as an authorisation server knows it. */
export interface McpRegisteredClient {
  authServerIssuer: string;
  redirectUri: string;
  clientId: string;
  clientSecret?: string;
  /** Epoch milliseconds; absent for a secret that stays valid. */
  clientSecretExpiresAt?: number;
  registeredAt: number;
}

/** The client registered earlier for this server and redirect URI, else a new one. */
export async function getOrRegisterClient(
  dataDir: string,
  { issuer, registrationEndpoint }: AuthServer,
  redirectUri: string,
): Promise<McpRegisteredClient> {
  // The redirect URI has to match too, because a client is registered for that one address. A
  // client whose secret has expired is treated as unknown.
  const known = (await readClientCache(dataDir)).find(
    (client) =>
      client.authServerIssuer === issuer && client.redirectUri === redirectUri && isUsable(client),
  );
  if (known) return known;
  if (!registrationEndpoint) {
    throw new Error(
      `auth server ${issuer} does not advertise a registration_endpoint and no client is pre-registered`,
    );
  }
  const client: McpRegisteredClient = {
    authServerIssuer: issuer,
    redirectUri,
    ...(await registerClient(registrationEndpoint, redirectUri)),
    registeredAt: Date.now(),
  };
  // Adding a client also clears out those with an expired secret, whichever server they belong to.
  await changeClients(dataDir, (clients) => [...clients.filter(isUsable), client]);
  return client;
}

const isUsable = ({ clientSecretExpiresAt }: McpRegisteredClient) =>
  clientSecretExpiresAt === undefined || clientSecretExpiresAt > Date.now();

/** After the server has said that it doesn't know the client, so that the next flow registers anew. */
export function forgetClient(
  dataDir: string,
  { authServerIssuer, clientId }: { authServerIssuer?: string; clientId?: string },
): Promise<void> {
  // An entry goes only if both issuer and client id match, so other clients of the same server
  // stay. If either is undefined nothing is removed, since stored entries have strings in both.
  return changeClients(dataDir, (clients) =>
    clients.filter(
      (client) => client.authServerIssuer !== authServerIssuer || client.clientId !== clientId,
    ),
  );
}

async function registerClient(registrationEndpoint: string, redirectUri: string) {
  const answer = await fetchWithin(
    registrationEndpoint,
    {
      method: 'POST',
      headers: { 'content-type': 'application/json', accept: 'application/json' },
      body: JSON.stringify({
        redirect_uris: [redirectUri],
        token_endpoint_auth_method: 'none',
        grant_types: ['authorization_code', 'refresh_token'],
        response_types: ['code'],
        client_name: 'Vantrel',
        application_type: 'web',
      }),
    },
    REQUEST_LIMITS,
  );
  if (!answer.ok) throw new Error(refusalText('dynamic client registration failed', answer));
  const body = answer.json();
  const clientId = isRecord(body) && textOf(body['client_id']);
  if (!clientId) throw new Error('dynamic client registration response missing client_id');
  // A server may hand out a secret although the request asked for the `none` method, so one is
  // kept if it comes.
  const clientSecret = textOf(body['client_secret']);
  // In seconds; 0 for never.
  const expiry = body['client_secret_expires_at'];
  // The expiry is kept only beside a secret, and in milliseconds: 1 becomes 1000, while 0 leaves
  // the field out, which `isUsable` takes as valid without end.
  return {
    clientId,
    ...(clientSecret && { clientSecret }),
    ...(clientSecret &&
      typeof expiry === 'number' &&
      expiry > 0 && { clientSecretExpiresAt: expiry * 1000 }),
  };
}

export function refusalText(what: string, answer: FetchedResponse): string {
  // A status that Node has no name for leaves the reason empty. The body is cut at 500 characters
  // to keep the message short.
  const reason = nodeHttp().STATUS_CODES[answer.status] ?? '';
  return `${what}: HTTP ${answer.status} ${reason} ${answer.text().slice(0, 500)}`;
}

const cacheFile = (dataDir: string) => join(dataDir, 'mcp-oauth-clients.json');

async function readClientCache(dataDir: string): Promise<McpRegisteredClient[]> {
  const cache = await readPrivateJson(cacheFile(dataDir));
  // Entries without the three strings are skipped, and the next change writes the file without
  // them.
  return listOf(recordOf(cache)['clients']).filter(isClient);
}

function isClient(value: unknown): value is McpRegisteredClient {
  return (
    isRecord(value) &&
    ['authServerIssuer', 'redirectUri', 'clientId'].every((name) => typeof value[name] === 'string')
  );
}

function changeClients(
  dataDir: string,
  change: (clients: McpRegisteredClient[]) => McpRegisteredClient[],
): Promise<void> {
  const file = cacheFile(dataDir);
  // The read belongs inside the turn. Done earlier, it could miss a client that another change had
  // just added, and the write would then erase it.
  return inTurn(file, async () =>
    writePrivateJson(file, { clients: change(await readClientCache(dataDir)) }),
  );
}
