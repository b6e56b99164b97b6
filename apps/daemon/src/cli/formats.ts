/*
 * Turns values into the text that commands print, and typed text into values. The formatters that
 * take unknown input answer `(none)` for the wrong type instead of throwing.
 */
import { isRecord } from '@vantrel/platform/records';

export const printJson = (value: unknown): void => console.log(JSON.stringify(value, null, 2));

/**
 * Members are sorted by key, so the text does not depend on their order in the reply; an empty
 * record also gives `(none)`.
 */
export function formatCounts(counts: unknown): string {
  if (!isRecord(counts)) return '(none)';
  const members = Object.entries(counts).sort(([one], [other]) => one.localeCompare(other));
  return members.map(([key, value]) => `${key}=${value}`).join(', ') || '(none)';
}

/** Milliseconds as an instant in UTC. */
export function formatTimestamp(milliseconds: unknown): string {
  if (typeof milliseconds !== 'number' || !Number.isFinite(milliseconds)) return '(none)';
  const date = new Date(milliseconds);
  // Beyond 8.64e15 milliseconds a Date is invalid and toISOString would throw, so the number
  // itself is shown.
  return Number.isNaN(date.getTime()) ? String(milliseconds) : date.toISOString();
}

export function formatBytes(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(1)} KiB`;
  if (bytes < 1024 ** 3) return `${(bytes / 1024 ** 2).toFixed(2)} MiB`;
  return `${(bytes / 1024 ** 3).toFixed(2)} GiB`;
}

/** A setting's value as typed: booleans and plain numbers are taken as such. */
export function coerceCliValue(text: string): string | number | boolean {
  if (text === 'true') return true;
  if (text === 'false') return false;
  return /^-?\d+(\.\d+)?$/.test(text) ? Number(text) : text;
}

/**
 * Used when the target is absent or does not parse as a URL, as with `a/b`.
 */
const PUBLIC_GITHUB_HOST = 'github.com';

/** The GitHub host that a repository's URL names. */
export const inferGithubHost = (target?: string): string =>
  URL.parse(target ?? '')?.hostname || PUBLIC_GITHUB_HOST;
