import type { Request, Response } from 'express';
import { sendApiError } from '../http/responses.ts';
import { type PluginGrant, type ToolTokenGrant, toolTokenRegistry } from './tokens.ts';

/** The token of an `Authorization: Bearer …` header. */
export function bearerTokenFromRequest(request: Pick<Request, 'headers'>): string | undefined {
  return /^bearer\s+(.+)$/is.exec(request.headers.authorization?.trim() ?? '')?.[1];
}

/** Every route that agents call begins with this. Without a grant the request is already answered. */
export function authorizeToolRequest(
  request: Request,
  response: Response,
  operation: string,
): ToolTokenGrant | undefined {
  const endpoint = request.baseUrl + request.path;
  const token = bearerTokenFromRequest(request);
  const validation = toolTokenRegistry.validate(token, { endpoint, operation });
  if (validation.ok) return validation.grant;
  const { code, message } = validation;
  const status = code === 'TOOL_ENDPOINT_DENIED' || code === 'TOOL_OPERATION_DENIED' ? 403 : 401;
  sendApiError(response, status, code, message, { details: { endpoint, operation } });
  return undefined;
}

/** A run of a restricted plugin executes only the connectors that its user granted. */
export function checkConnectorAccess(
  grant: PluginGrant,
  connectorId: string,
): { ok: true } | { ok: false; reason: string } {
  const { pluginSnapshotId, pluginTrust = 'restricted', pluginCapabilitiesGranted = [] } = grant;
  const capability = `connector:${connectorId}`;
  if (
    !pluginSnapshotId ||
    pluginTrust !== 'restricted' ||
    pluginCapabilitiesGranted.includes(capability) ||
    pluginCapabilitiesGranted.includes('connector')
  ) {
    return { ok: true };
  }
  return {
    ok: false,
    reason: `restricted plugin (snapshot ${pluginSnapshotId}) lacks "${capability}" — grant via /api/plugins/:id/trust before retrying`,
  };
}

/** True when a request names another project (or run) than its token stands for. */
const namesAnother = (supplied: unknown, granted: string) =>
  typeof supplied === 'string' && supplied !== '' && supplied !== granted;

export const requestProjectOverride = namesAnother;
export const requestRunOverride = namesAnother;
