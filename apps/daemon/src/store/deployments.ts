/*
 * Stores and reads the latest deployment of each project file at each provider. Reads select the
 * same aliased columns and pass through one normalizer, which parses the metadata JSON and drops
 * empty fields. A write first reads the existing row, works out in code what carries over, and
 * then inserts or updates in one statement. The table must hold a unique constraint on project,
 * file and provider, since the upsert names those three as its conflict target.
 */
import { isRecord, withoutUndefined } from '@vantrel/platform/records';
import { type Database, parseJsonOrUndef } from './database.ts';

/** Where one project file was last published at one provider. */
export type Deployment = {
  /**
   * Set by the first deployment; later ones to the same file and provider keep it, whatever id
   * they bring.
   */
  id: string;
  projectId: string;
  fileName: string;
  /** "vercel-self" or "cloudflare-pages". */
  providerId: string;
  url: string;
  deploymentId?: string;
  /**
   * Goes up by one with each upsert unless the caller gives a number of its own.
   */
  deploymentCount: number;
  target: 'preview';
  /** "ready", "protected", "link-delayed" and the like. */
  status: string;
  statusMessage?: string;
  /** When the link was last found reachable. */
  reachableAt?: number;
  /** The member of the same name of `providerMetadata`. */
  cloudflarePages?: Record<string, unknown>;
  providerMetadata?: Record<string, unknown>;
  createdAt: number;
  updatedAt: number;
};

/**
 * For providerMetadata, undefined keeps what is stored and null clears it. For deploymentId,
 * statusMessage and reachableAt both clear the stored value.
 */
export type DeploymentInput = Pick<
  Deployment,
  'id' | 'projectId' | 'fileName' | 'providerId' | 'url'
> & {
  deploymentId?: string | null;
  deploymentCount?: number;
  target?: string;
  status?: string;
  statusMessage?: string | null;
  reachableAt?: number | null;
  cloudflarePages?: Record<string, unknown> | null;
  providerMetadata?: Record<string, unknown> | null;
  createdAt?: number;
  updatedAt?: number;
};

/**
 * A row as DEPLOYMENT_COLS selects it. The database layer only asserts this type, so the aliases
 * there and the names here must change together.
 */
type DeploymentRow = {
  id: string;
  projectId: string;
  fileName: string;
  providerId: string;
  url: string;
  deploymentId: string | null;
  deploymentCount: number;
  target: string;
  status: string;
  statusMessage: string | null;
  reachableAt: number | null;
  providerMetadataJson: string | null;
  createdAt: number;
  updatedAt: number;
};

const DEPLOYMENT_COLS = `
  id, project_id AS projectId, file_name AS fileName, provider_id AS providerId, url,
  deployment_id AS deploymentId, deployment_count AS deploymentCount, target, status,
  status_message AS statusMessage, reachable_at AS reachableAt,
  provider_metadata_json AS providerMetadataJson, created_at AS createdAt,
  updated_at AS updatedAt`;

/** The project's deployments, the most recently changed first. */
export function listDeployments(db: Database, projectId: string): Deployment[] {
  // Rows with the same updated_at come in no fixed order.
  return db
    .all<DeploymentRow>(
      `SELECT ${DEPLOYMENT_COLS} FROM deployments WHERE project_id = ? ORDER BY updated_at DESC`,
      projectId,
    )
    .map(normalizeDeployment);
}

export function getDeployment(
  db: Database,
  projectId: string,
  fileName: string,
  providerId: string,
): Deployment | null {
  // The three columns are the upsert's conflict target, so at most one row can match.
  const row = db.get<DeploymentRow>(
    `SELECT ${DEPLOYMENT_COLS} FROM deployments
     WHERE project_id = ? AND file_name = ? AND provider_id = ?`,
    projectId,
    fileName,
    providerId,
  );
  return row ? normalizeDeployment(row) : null;
}

/**
 * The id alone is not enough: a deployment of another project gives null, just like an unknown id.
 */
export function getDeploymentById(db: Database, projectId: string, id: string): Deployment | null {
  const row = db.get<DeploymentRow>(
    `SELECT ${DEPLOYMENT_COLS} FROM deployments WHERE project_id = ? AND id = ?`,
    projectId,
    id,
  );
  return row ? normalizeDeployment(row) : null;
}

/**
 * Records a deployment of a file to a provider on their one row. Status, provider metadata, id and
 * creation time carry over when not given; deployment id, message and reachable time do not.
 */
export function upsertDeployment(db: Database, input: DeploymentInput): Deployment {
  const { projectId, fileName, providerId } = input;
  // Read before writing, because the count, status and metadata below build on the old row.
  // Nothing here awaits, so no other work of this process can come between the read and the write.
  const existing = getDeployment(db, projectId, fileName, providerId);
  const now = Date.now();
  // On conflict neither id nor created_at is updated, so the row keeps its identity. With no row
  // yet the count is 0 + 1 = 1; with a stored count of 1 it becomes 2. RETURNING gives the row as
  // stored in both cases.
  const row = db.one<DeploymentRow>(
    `INSERT INTO deployments
       (id, project_id, file_name, provider_id, url, deployment_id, deployment_count, target,
        status, status_message, reachable_at, provider_metadata_json, created_at, updated_at)
     VALUES (:id, :projectId, :fileName, :providerId, :url, :deploymentId, :deploymentCount, :target,
        :status, :statusMessage, :reachableAt, :providerMetadataJson, :createdAt, :updatedAt)
     ON CONFLICT (project_id, file_name, provider_id) DO UPDATE SET
       url = excluded.url, deployment_id = excluded.deployment_id,
       deployment_count = excluded.deployment_count, target = excluded.target,
       status = excluded.status, status_message = excluded.status_message,
       reachable_at = excluded.reachable_at,
       provider_metadata_json = excluded.provider_metadata_json, updated_at = excluded.updated_at
     RETURNING ${DEPLOYMENT_COLS}`,
    {
      id: existing?.id ?? input.id,
      projectId,
      fileName,
      providerId,
      url: input.url,
      deploymentId: input.deploymentId ?? null,
      deploymentCount: input.deploymentCount ?? (existing?.deploymentCount ?? 0) + 1,
      target: input.target ?? 'preview',
      status: input.status ?? existing?.status ?? 'ready',
      statusMessage: input.statusMessage ?? null,
      reachableAt: input.reachableAt ?? null,
      providerMetadataJson: stringifyJsonObjectOrNull(mergedMetadata(input, existing)),
      createdAt: existing?.createdAt ?? input.createdAt ?? now,
      updatedAt: input.updatedAt ?? now,
    },
  );
  return normalizeDeployment(row);
}

/**
 * Picks the base first, then lays the Pages state over it. Stored { a: 1 } with only
 * cloudflarePages given becomes { a: 1, cloudflarePages: … }; with providerMetadata null as well,
 * only the Pages state is left.
 */
function mergedMetadata(input: DeploymentInput, existing: Deployment | null) {
  const metadata =
    input.providerMetadata === undefined ? existing?.providerMetadata : input.providerMetadata;
  // A null cloudflarePages adds nothing, but it doesn't remove a Pages state that the base already
  // holds.
  return input.cloudflarePages ? { ...metadata, cloudflarePages: input.cloudflarePages } : metadata;
}

/**
 * Null, undefined and {} all become NULL in the column, so a reader sees no metadata rather than
 * an empty object.
 */
function stringifyJsonObjectOrNull(value: unknown): string | null {
  return isRecord(value) && Object.keys(value).length > 0 ? JSON.stringify(value) : null;
}

/**
 * Takes the JSON text out of the row so that it doesn't reach callers. Text that is malformed or
 * isn't an object reads as no metadata instead of failing the whole read.
 */
function normalizeDeployment({ providerMetadataJson, ...row }: DeploymentRow): Deployment {
  const metadata = parseJsonOrUndef(providerMetadataJson);
  const providerMetadata = isRecord(metadata) ? metadata : undefined;
  const cloudflarePages = providerMetadata?.['cloudflarePages'];
  // The fields after the spread override the raw ones: NULL becomes undefined and is then dropped,
  // an empty status reads as "ready", and target is "preview" whatever the column holds.
  return withoutUndefined({
    ...row,
    deploymentId: row.deploymentId ?? undefined,
    target: 'preview',
    status: row.status || 'ready',
    statusMessage: row.statusMessage ?? undefined,
    reachableAt: row.reachableAt ?? undefined,
    cloudflarePages: isRecord(cloudflarePages) ? cloudflarePages : undefined,
    providerMetadata,
  });
}
