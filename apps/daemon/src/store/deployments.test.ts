/*
 * Checks how repeated deployments of one file to one provider merge into a single row. Each test
 * starts from a fresh, migrated in-memory database with one project, and both go through
 * upsertDeployment alone, judging it by the record it returns.
 */
import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { Database } from './database.ts';
import { upsertDeployment } from './deployments.ts';
import { insertProject } from './projects.ts';
import { migrate } from './schema/migrate.ts';

const key = { projectId: 'p', fileName: 'index.html', providerId: 'cloudflare-pages' };
let db: Database;

beforeEach(() => {
  db = new Database(':memory:');
  migrate(db);
  insertProject(db, { id: 'p', name: 'P', createdAt: 1, updatedAt: 1 });
});

test('deploying a file again counts up on its one row', () => {
  const first = upsertDeployment(db, {
    ...key,
    id: 'd1',
    url: 'https://one',
    deploymentId: 'x',
    status: 'protected',
    statusMessage: 'login',
    reachableAt: 5,
    createdAt: 3,
  });
  assert.equal(first.deploymentCount, 1);
  // The second call brings its own id, but d1 and the creation time 3 stay. Status carries over,
  // while deploymentId, statusMessage and reachableAt vanish because this call doesn't give them.
  const second = upsertDeployment(db, { ...key, id: 'd2', url: 'https://two', updatedAt: 9 });
  assert.deepEqual(second, {
    ...key,
    id: 'd1',
    url: 'https://two',
    deploymentCount: 2,
    target: 'preview',
    status: 'protected',
    createdAt: 3,
    updatedAt: 9,
  });
});

test('provider metadata stays until it is given, and takes the Pages state in', () => {
  const deploy = (metadata: object) =>
    upsertDeployment(db, { ...key, id: 'd', url: 'u', ...metadata }).providerMetadata;
  const named = { cloudflarePagesProjectName: 'site' };
  const pages = { pagesDev: { url: 'u' } };
  assert.deepEqual(deploy({ providerMetadata: named }), named);
  assert.deepEqual(deploy({}), named);
  assert.deepEqual(deploy({ cloudflarePages: pages }), { ...named, cloudflarePages: pages });
  // An empty object counts as given: it replaces the stored metadata and is itself stored as NULL.
  // The next call therefore finds no project name to keep.
  assert.equal(deploy({ providerMetadata: {} }), undefined);
  assert.deepEqual(deploy({ cloudflarePages: pages }), { cloudflarePages: pages });
  assert.equal(deploy({ providerMetadata: null }), undefined);
});
