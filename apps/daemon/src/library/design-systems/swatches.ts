/*
 * Reduces a design system's text to four swatches. Colours are collected by two patterns,
 * normalised and stripped of repetitions, then each swatch is picked by name hints, with fallbacks
 * behind them. Support is chosen last because its fallback must differ from the background and
 * foreground already picked.
 */
import {
  BOLD_COLOUR,
  channelsOf,
  namedColoursIn,
  normalizeHex,
  pickColor,
  withoutRepetitions,
} from './colours.ts';

/** A line that names a colour and gives its value, with or without colons and bold markers. */
const COLOUR_LINE =
  /^[\s>*-]*([A-Za-z][A-Za-z0-9 /&()+_-]{1,40}?)\s*(?:[:：]\s*)?(?:\*+\s*)?(?:[:：]\s*)?`?(#[0-9a-fA-F]{3,8})/gm;

/** Background, support, foreground and accent; nothing when the text names no colours. */
export function extractSwatches(text: string): string[] {
  const colours = withoutRepetitions(
    namedColoursIn(text, [COLOUR_LINE, BOLD_COLOUR]).flatMap(({ name, value }) => {
      const hex = normalizeHex(value);
      return hex ? [{ name, value: hex }] : [];
    }),
  );
  const [first] = colours;
  // Without this, a text that names no colours would still yield a palette made of fallbacks.
  if (!first) return [];
  const background =
    pickColor(colours, ['page background', 'background', 'canvas', 'paper', 'surface']) ??
    '#ffffff';
  const foreground =
    pickColor(colours, ['heading', 'foreground', 'ink', 'fg', 'text', 'navy', 'graphite']) ??
    '#111111';
  // When no name fits, the first non-neutral colour serves, and in an all-grey list simply the
  // first.
  const accent =
    pickColor(colours, ['primary brand', 'brand primary', 'accent', 'brand', 'primary']) ??
    colours.find(({ value }) => !isNeutral(value))?.value ??
    first.value;
  const support =
    pickColor(colours, ['border', 'divider', 'rule', 'muted', 'secondary', 'subtle']) ??
    colours.find(({ value }) => isNeutral(value) && value !== background && value !== foreground)
      ?.value ??
    '#cccccc';
  return [background, support, foreground, accent];
}

/**
 * Neutral means the channels lie less than 10 apart: #0b0b0f spans 4 and is neutral, #ddeeff spans
 * 34 and is not.
 */
function isNeutral(value: string): boolean {
  const channels = channelsOf(value);
  return channels !== undefined && Math.max(...channels) - Math.min(...channels) < 10;
}
