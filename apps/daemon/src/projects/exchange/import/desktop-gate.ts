/*
 * Turns a desktop import token into an admission or a refusal that holds everything the route
 * needs for its answer. With the gate inactive the token is not looked at. With it active, a
 * missing secret gives a retryable 503 and a token that fails its check a 403.
 */
import type { ApiErrorInit } from '@vantrel/contracts/api-errors';
import type { desktopAuth } from '../../../http/desktop-import-token.ts';

export type ImportAdmission =
  | { fromTrustedPicker: boolean }
  | { refusal: { status: number; code: string; message: string; extras: ApiErrorInit } };

/**
 * Decides whether a folder may be imported, and spends the token. Nothing may be awaited in here:
 * two requests with one token would both pass.
 */
export function admitFolderImport(
  auth: typeof desktopAuth,
  baseDir: string,
  token: string,
  now: number,
): ImportAdmission {
  if (!auth.isDesktopAuthGateActive()) return { fromTrustedPicker: false };
  const secret = auth.desktopAuthSecret();
  if (!secret) {
    return {
      refusal: {
        status: 503,
        code: 'DESKTOP_AUTH_PENDING',
        message: 'desktop auth required but secret not yet registered',
        extras: {
          details: { hint: 'restart desktop or wait for sidecar registration' },
          retryable: true,
        },
      },
    };
  }
  auth.pruneExpiredImportNonces(now);
  const checked = auth.verifyDesktopImportToken(
    secret,
    baseDir,
    token,
    now,
    auth.consumedImportNonces,
  );
  if (checked.reason !== undefined) {
    return {
      refusal: {
        status: 403,
        code: 'FORBIDDEN',
        message: 'desktop import token rejected',
        extras: { details: { reason: checked.reason } },
      },
    };
  }
  // This is the map that the check above reads, so from here on a second request with the nonce is
  // refused, whatever becomes of the first import.
  auth.consumedImportNonces.set(checked.nonce, checked.expiresAt);
  return { fromTrustedPicker: true };
}
