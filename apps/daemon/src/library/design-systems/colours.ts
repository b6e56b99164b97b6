import { trimmed } from '@vantrel/platform/records';

export interface NamedColour {
  name: string;
  value: string;
}

/** Lower case; "#rgb" and "#rgba" with every digit doubled. */
export function normalizeHex(value: unknown): string | undefined {
  const hex = trimmed(value).toLowerCase();
  if (!/^#[0-9a-f]{3,8}$/.test(hex)) return undefined;
  return hex.length <= 5 ? hex.replace(/[0-9a-f]/g, '$&$&') : hex;
}

/** As the pages write colours: only "#rgb" is expanded. */
export function normalizeHex2(value: string): string {
  const hex = value.toLowerCase();
  return /^#[0-9a-f]{3}$/.test(hex) ? hex.replace(/[0-9a-f]/g, '$&$&') : hex;
}

export type Channels = readonly [red: number, green: number, blue: number];

/** 0 to 255 each; none unless the value has exactly six digits. */
export function channelsOf(value: string): Channels | undefined {
  if (!/^#[0-9a-f]{6}$/i.test(value)) return undefined;
  const bits = Number.parseInt(value.slice(1), 16);
  return [bits >> 16, (bits >> 8) & 255, bits & 255];
}

export function lumaOf([red, green, blue]: Channels): number {
  return (0.299 * red + 0.587 * green + 0.114 * blue) / 255;
}

export function colorSaturation(value: string): number {
  const channels = channelsOf(value);
  if (!channels) return 0;
  const max = Math.max(...channels);
  return max === 0 ? 0 : (max - Math.min(...channels)) / max;
}

/** The colour of letters that can be read on `background`. */
export function pickReadableForeground(background: string): '#0a0a0a' | '#ffffff' {
  const channels = channelsOf(normalizeHex2(background));
  return channels && lumaOf(channels) > 0.6 ? '#0a0a0a' : '#ffffff';
}

export function cleanColourName(raw: string): string {
  return raw.replace(/[*_`]/g, '').replace(/\s+/g, ' ').trim();
}

/** "**Name** #hex", anywhere in a line. */
export const BOLD_COLOUR =
  /\*\*([A-Za-z][A-Za-z0-9 /&()+_-]{1,40}?)\*\*\s*(?:\(\s*)?`?(#[0-9a-fA-F]{3,8})/g;

/** The name and value that each match of the patterns holds, pattern after pattern. */
export function namedColoursIn(text: string, patterns: readonly RegExp[]): NamedColour[] {
  return patterns
    .flatMap((pattern) => [...text.matchAll(pattern)])
    .map(([, name = '', value = '']) => ({ name: cleanColourName(name), value }))
    .filter(({ name }) => name !== '' && name.length <= 60);
}

/** Drops repetitions of the same value under the same name, letter case ignored. */
export function withoutRepetitions<Colour extends NamedColour>(colours: Colour[]): Colour[] {
  const taken = new Set<string>();
  return colours.filter(({ name, value }) => {
    const key = `${name.toLowerCase()} ${value}`;
    return !taken.has(key) && taken.add(key);
  });
}

/** The first colour whose name contains a hint; earlier hints go first. */
export function pickColor(
  colours: readonly NamedColour[],
  hints: readonly string[],
): string | undefined {
  for (const hint of hints) {
    const found = colours.find(({ name }) => name.toLowerCase().includes(hint));
    if (found) return found.value;
  }
  return undefined;
}
