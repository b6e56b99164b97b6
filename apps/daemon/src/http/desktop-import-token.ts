import { createHmac, timingSafeEqual } from 'node:crypto';

// The desktop shell signs each folder that its user picked, so that no other program on the machine
// can have a folder of its choice read and written. It mints tokens by the same rules.

export const DESKTOP_IMPORT_TOKEN_TTL_MS = 60_000;
export const DESKTOP_IMPORT_TOKEN_FIELD_SEP = '~';
export const DESKTOP_IMPORT_TOKEN_HEADER = 'X-VX-Desktop-Import-Token';

let registeredSecret: Uint8Array | null = null;
let hasBeenRegistered = false;
/** Nonces of the tokens accepted so far, with their expiry in milliseconds since the epoch. */
const consumedImportNonces = new Map<string, number>();

/** Tokens signed with an earlier secret no longer hold. */
export function setDesktopAuthSecret(secret: Uint8Array | null): void {
  registeredSecret = secret;
  hasBeenRegistered ||= secret !== null;
  consumedImportNonces.clear();
}

export function isDesktopAuthRegistered(): boolean {
  return registeredSecret !== null;
}

/** Whether folder imports need a token. Once on, it stays on. */
export function isDesktopAuthGateActive(): boolean {
  return hasBeenRegistered || process.env['VX_REQUIRE_DESKTOP_AUTH'] === '1';
}

export function pruneExpiredImportNonces(now: number): void {
  for (const [nonce, expiresAt] of consumedImportNonces) {
    if (expiresAt <= now) consumedImportNonces.delete(nonce);
  }
}

/** `expiry` is an ISO 8601 text; `folderPath` is signed exactly as the request sends it. */
export function signDesktopImportToken(
  secret: Uint8Array,
  folderPath: string,
  { nonce, expiry }: { nonce: string; expiry: string },
): string {
  const signature = createHmac('sha256', secret)
    .update(`${folderPath}\n${nonce}\n${expiry}`)
    .digest('base64url');
  return [nonce, expiry, signature].join(DESKTOP_IMPORT_TOKEN_FIELD_SEP);
}

export type ImportTokenCheck =
  { nonce: string; expiresAt: number; reason?: undefined } | { reason: string };

/** Only looks the nonce up: the caller records it. */
export function verifyDesktopImportToken(
  secret: Uint8Array,
  folderPath: string,
  token: string,
  now: number,
  consumedNonces: ReadonlyMap<string, number>,
): ImportTokenCheck {
  if (!token) return { reason: 'token missing' };
  const [nonce, expiry, signature, ...rest] = token.split(DESKTOP_IMPORT_TOKEN_FIELD_SEP);
  if (!nonce || !expiry || !signature || rest.length > 0) return { reason: 'token shape invalid' };
  const expiresAt = Date.parse(expiry);
  if (Number.isNaN(expiresAt)) return { reason: 'token expiry invalid' };
  if (expiresAt <= now) return { reason: 'token expired' };
  if (expiresAt > now + 2 * DESKTOP_IMPORT_TOKEN_TTL_MS) {
    return { reason: 'token expiry exceeds permitted window' };
  }
  const expected = signDesktopImportToken(secret, folderPath, { nonce, expiry });
  if (!timingSafeStringEquals(token, expected)) return { reason: 'token signature invalid' };
  if (consumedNonces.has(nonce)) return { reason: 'token nonce already used' };
  return { nonce, expiresAt };
}

function timingSafeStringEquals(one: string, other: string): boolean {
  const [left, right] = [Buffer.from(one), Buffer.from(other)];
  return left.length === right.length && timingSafeEqual(left, right);
}

/** The part of the route context's group `auth` that the folder import needs. */
export const desktopAuth = {
  desktopAuthSecret: () => registeredSecret,
  consumedImportNonces,
  isDesktopAuthGateActive,
  pruneExpiredImportNonces,
  verifyDesktopImportToken,
};
