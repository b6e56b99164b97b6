export interface DesignFonts {
  display?: string;
  body?: string;
  mono?: string;
}

/** "Label: font list", with the markers of lists, quotes, bold and code around it. */
const FONT_LINE = /^[\s>*-]*([A-Za-z][A-Za-z /]{1,30}?)\s*(?:\*+\s*)?[:：]\s*`?([^`\n]+?)`?$/gm;

const LABELS = [
  ['display', /display|heading|title/],
  ['body', /body|text|paragraph|copy/],
  ['mono', /mono|code/],
] as const;

export function extractFonts(text: string): DesignFonts {
  const fonts: DesignFonts = {};
  for (const [, label = '', raw = ''] of text.matchAll(FONT_LINE)) {
    const value = raw
      .trim()
      .replace(/[*_`]+$/, '')
      .trim();
    if (!/[A-Za-z]/.test(value) || value.startsWith('#')) continue;
    const slot = LABELS.find(([name, words]) => !fonts[name] && words.test(label.toLowerCase()));
    if (slot) fonts[slot[0]] = value.replace(/[<>{};]/g, '');
  }
  return fonts;
}

export const SANS_STACK = "system-ui, -apple-system, 'Segoe UI', Roboto, sans-serif";
export const MONO_STACK = "ui-monospace, 'JetBrains Mono', monospace";

/** The font lists that a page is set in. */
export function fontStacks(text: string): Required<DesignFonts> {
  const fonts = extractFonts(text);
  const display = closedList(fonts.display) ?? SANS_STACK;
  return {
    display,
    body: closedList(fonts.body) ?? display,
    mono: closedList(fonts.mono) ?? MONO_STACK,
  };
}

/** An open quote, bracket or comment would swallow the style sheet behind it. */
function closedList(value: string | undefined): string | undefined {
  if (!value || /\\|\/\*/.test(value)) return undefined;
  const unpaired = value.replace(/"[^"]*"|'[^']*'/g, '').replace(/\([^()]*\)/g, '');
  return /["'()[\]]/.test(unpaired) ? undefined : value;
}
