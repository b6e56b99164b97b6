/*
 * Reads colours with their purposes out of a design description and assigns them to the roles that
 * the showcase page needs. Lines become entries first; each role then looks for its hints among
 * them, falls back to a colour with fitting properties, and ends at a fixed or derived value. A
 * page can therefore be coloured even from a text without colours. The order of the text is kept
 * throughout, and it decides between candidates that fit equally well.
 */
import {
  channelsOf,
  cleanColourName,
  colorSaturation,
  lumaOf,
  type NamedColour,
  normalizeHex2,
  pickReadableForeground,
} from '../colours.ts';

/** A colour with what the text says it is for. */
export interface RoleColour extends NamedColour {
  /**
   * What a hint is compared with first. It is empty when a bold line says nothing after its value,
   * and equals the name in the "Name: #hex" form.
   */
  role: string;
}

/** "**Name** … #hex: role" */
const BOLD_FORM = /\*\*([A-Za-z][A-Za-z0-9 /&()+_'’-]{1,40}?)\*\*([^\n]+)/;
/** "Name: #hex"; unlike in the bold form, anything may follow the value. */
const SPECIFICATION_FORM =
  /^[\s>*-]*([A-Za-z][^:*\n]{1,40}?)\*{0,2}\s*[:：]\s*\*{0,2}\s*`?(#[0-9a-fA-F]{3,8})/;

/**
 * Takes at most one colour from a line. The map keeps insertion order, so the result follows the
 * text, and an empty text gives an empty list.
 */
export function extractColors2(text: string): RoleColour[] {
  const colours = new Map<string, RoleColour>();
  for (const line of text.split(/\r?\n/)) {
    const found = colourOf(line.trim());
    if (!found) continue;
    const name = cleanColourName(found.name);
    // Drops names that cleaning has emptied, and over-long ones.
    if (name === '' || name.length > 60) continue;
    const value = normalizeHex2(found.value);
    // The closing full stop or semicolon goes, so that "Primary text." ends up as "Primary text".
    const role = cleanColourName(found.role)
      .replace(/[.;]+$/, '')
      .trim();
    // Name and value together make the key: the same name with another value, as for a light and a
    // dark theme, stays a separate entry.
    const key = `${name.toLowerCase()} ${value}`;
    const earlier = colours.get(key);
    // A repeated colour keeps its first position and spelling, but takes over the longer role,
    // which gives the hints more to match.
    if (!earlier) colours.set(key, { name, value, role });
    else if (role.length > earlier.role.length) earlier.role = role;
  }
  return [...colours.values()];
}

/**
 * Tries the bold form first. "**Ink** (`#111111`): Primary text." gives the name Ink, the value
 * #111111 and the role " Primary text.", which the caller tidies. A bold line without a hex value,
 * or one like "**Ink:** #111" with the colon inside the marks, is left to the second form.
 */
function colourOf(line: string): RoleColour | undefined {
  const [, boldName, rest = ''] = BOLD_FORM.exec(line) ?? [];
  const hex = /#[0-9a-fA-F]{3,8}\b/.exec(rest);
  if (boldName && hex) {
    // Only text behind the value is searched for the role, so a colon between name and value
    // doesn't start it.
    const behind = rest.slice(hex.index + hex[0].length);
    return { name: boldName, value: hex[0], role: /[:：](.*)$/s.exec(behind)?.[1] ?? '' };
  }
  const [, name, value] = SPECIFICATION_FORM.exec(line) ?? [];
  return name && value ? { name, value, role: name } : undefined;
}

/** The first colour that a hint names as a whole word, in a role before any name. */
export function pickColor2(
  colours: readonly RoleColour[],
  hints: readonly string[],
  excluded: readonly string[] = [],
): string | undefined {
  // Exclusion comes before the search, so a hint that names an excluded colour can still find
  // another one.
  const open = without(colours, excluded);
  // The order of the hints counts most: a name that fits the first hint wins over a role that fits
  // the second.
  for (const hint of hints) {
    const found =
      open.find(({ role }) => matchesHint(role, hint)) ??
      open.find(({ name }) => matchesHint(name, hint));
    if (found) return found.value;
  }
  return undefined;
}

/**
 * The lookarounds ask for whole words, so "ink" fits "Ink primary" but neither "pink" nor
 * "linking". A blank hint is refused because its pattern would match nearly anything, and escaping
 * lets a hint contain pattern characters.
 */
export function matchesHint(text: string, hint: string): boolean {
  const word = hint.trim();
  return word !== '' && new RegExp(`(?<!\\w)${RegExp.escape(word)}(?!\\w)`, 'i').test(text);
}

/**
 * Compares spelling without case, not the colour itself: #fff and #ffffff count as different, so
 * values should be normalised beforehand.
 */
function without(colours: readonly RoleColour[], excluded: readonly string[]): RoleColour[] {
  const values = excluded.map((value) => value.toLowerCase());
  return colours.filter(({ value }) => !values.includes(value.toLowerCase()));
}

/**
 * Complete by design of the type: no role is optional, so the page can write each one into its
 * style properties without a check.
 */
export interface ShowcaseRoles {
  background: string;
  foreground: string;
  accent: string;
  accent2: string;
  muted: string;
  border: string;
  surface: string;
}

/**
 * The roles build on one another. The background is settled first, the foreground must differ from
 * it, and the accents found by saturation must differ from both.
 */
export function showcaseRoles(colours: readonly RoleColour[]): ShowcaseRoles {
  const pick = (...hints: string[]) => pickColor2(colours, hints);
  const background =
    pick('primary background', 'background', 'canvas', 'paper') ??
    firstLightish(colours) ??
    '#ffffff';
  // May stay undefined; the next line then takes letters that can be read on the background, dark
  // or light.
  const foreground = pickColor2(colours, FOREGROUND_HINTS, [background]);
  const ground = [background, foreground ?? pickReadableForeground(background)] as const;
  // A hint may pick any colour, even that of the background; only the search by saturation leaves
  // out the ground pair.
  const accent =
    pick(
      'brand primary',
      'primary brand',
      'primary cta',
      'gradient origin',
      'brand mark',
      'brand color',
    ) ??
    firstVivid(colours, ground) ??
    '#2f6feb';
  // When the text offers no second vivid colour, this equals the accent, and gradients between the
  // two become a flat colour.
  const accent2 =
    pick(
      'brand secondary',
      'secondary brand',
      'gradient terminus',
      'tertiary brand',
      'tertiary',
      'highlight',
    ) ??
    firstVivid(colours, [accent, ...ground]) ??
    accent;
  return {
    background,
    foreground: ground[1],
    accent,
    accent2,
    muted:
      pick('secondary text', 'caption', 'metadata', 'placeholder', 'muted', 'subtle') ?? '#666666',
    border: pick('border', 'divider', 'hairline', 'rule', 'stroke') ?? '#e6e6e6',
    surface: pick(...SURFACE_HINTS) ?? mixSurface(background),
  };
}

/**
 * Tried from top to bottom. "ink primary" stands before "ink", which would otherwise match any
 * ink, a muted one included.
 */
const FOREGROUND_HINTS = [
  'primary text',
  'body text',
  'foreground',
  'ink primary',
  'heading',
  'ink',
  'graphite',
  'navy',
];

/**
 * The narrow phrases come before the bare "surface", since that word also fits "Secondary surface"
 * and "Surface subtle".
 */
const SURFACE_HINTS = [
  'secondary surface',
  'section break',
  'sidebar',
  'surface subtle',
  'surface',
  'panel',
  'elevated',
];

/**
 * Looks for a near-white with hardly any tint. #f5f5f5 passes with 245 / 255 = 0.96, #e5e5e5 fails
 * with 0.90. Values whose channels can't be read count as middle grey and so never qualify.
 */
function firstLightish(colours: readonly RoleColour[]): string | undefined {
  return colours.find(
    ({ value }) => colorSaturation(value) <= 0.15 && lumaOf(channelsOf(value) ?? GREY) >= 0.92,
  )?.value;
}

/** Stands in for values that aren't six digits long. */
const GREY = [127.5, 127.5, 127.5] as const;

/**
 * Takes the first colour in the text above the limit, not the most saturated one, so the order of
 * the description matters.
 */
function firstVivid(
  colours: readonly RoleColour[],
  excluded: readonly string[],
): string | undefined {
  return without(colours, excluded).find(({ value }) => colorSaturation(value) > 0.25)?.value;
}

/** A surface that stands off a little from the background: lighter on dark, darker on light. */
export function mixSurface(background: string): string {
  // Normalising first lets short forms such as #fff be read as six digits.
  const channels = channelsOf(normalizeHex2(background));
  if (!channels) return '#fafafa';
  // The dark step is twice the light one. #0a0a0a becomes #1a1a1a (10 + 16 = 26), and #ffffff
  // becomes #f7f7f7 (255 - 8 = 247).
  const step = lumaOf(channels) < 0.4 ? 16 : -8;
  // Without the limits, a strong channel in a dark colour could pass 255 and need three digits,
  // and a weak one in a light colour could turn negative.
  const moved = channels.map((channel) => Math.min(255, Math.max(0, channel + step)));
  return `#${moved.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
}
