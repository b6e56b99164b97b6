/*
 * Finds the named colours in a `DESIGN.md` and gives the preview page's six roles a colour each.
 * `extractColors` yields the list in the order of its patterns, and `previewRoles` searches that
 * list by name, so the order decides between colours that match the same hint.
 */
import {
  BOLD_COLOUR,
  colorSaturation,
  type NamedColour,
  namedColoursIn,
  normalizeHex2,
  pickColor,
  withoutRepetitions,
} from '../colours.ts';

/** Unlike in the swatches, a colon has to stand before the value, and nothing after it. */
const COLOUR_LINE =
  /^[\s>*-]*([A-Za-z][A-Za-z0-9 /&()+_-]{1,40}?)\s*(?:\*+\s*)?[:：]\s*`?(#[0-9a-fA-F]{3,8})/gm;

export function extractColors(text: string): NamedColour[] {
  const colours = namedColoursIn(text, [COLOUR_LINE, BOLD_COLOUR]);
  // Values are normalised before repetitions are dropped, so "Ink: #FFF" and "Ink: #ffffff" count
  // as one.
  return withoutRepetitions(
    colours.map(({ name, value }) => ({ name, value: normalizeHex2(value) })),
  );
}

export interface PreviewRoles {
  background: string;
  foreground: string;
  accent: string;
  muted: string;
  border: string;
  surface: string;
}

/**
 * Hints are compared with lower-case names, so they have to be lower case themselves, and the more
 * specific ones stand first.
 */
export function previewRoles(colours: readonly NamedColour[]): PreviewRoles {
  const pick = (fallback: string, ...hints: string[]) => pickColor(colours, hints) ?? fallback;
  // Stands in when no name hints at an accent. With Paper #eeeeee and Signal #e04010, the grey has
  // saturation 0 and the second (224 - 16) / 224, about 0.93, so Signal is taken.
  const vivid = colours.find(({ value }) => colorSaturation(value) > 0.25)?.value ?? '#2f6feb';
  return {
    background: pick(
      '#ffffff',
      'page background',
      'background',
      'canvas',
      'paper',
      'bg ',
      'page bg',
      'white',
    ),
    foreground: pick('#111111', 'heading', 'foreground', 'ink', 'fg', 'text', 'navy', 'graphite'),
    accent: pick(vivid, 'primary brand', 'brand primary', 'primary', 'brand', 'accent'),
    muted: pick('#777777', 'muted', 'secondary', 'neutral', 'subtle', 'caption'),
    border: pick('#e5e5e5', 'border', 'divider', 'rule', 'stroke'),
    surface: pick('#ffffff', 'surface', 'card', 'background-secondary', 'panel', 'elevated'),
  };
}
