/**
 * Holds five ready-made visual directions as data and prints them as one Markdown section with CSS
 * blocks that can be copied. Each record passes through a helper that returns its lines, and the
 * exported renderer puts an introduction in front and joins everything with newlines. Field values
 * go into the output as they are, with no escaping or validation, so each must already be valid
 * CSS or Markdown for its place. The order of the array is the order in the prompt, and the
 * discovery directives embed the finished section.
 */
export type DesignDirection = {
  /**
   * Printed in the heading next to the label, as in `(id: tech-utility)`, which gives each
   * direction a short name that survives a rewording of its label. The type accepts any string, so
   * keeping ids distinct is up to whoever edits the list.
   */
  id: string;
  /**
   * Becomes the heading of the direction. The part before the dash echoes a tone option of the
   * discovery form, for example "Human / approachable", and the directives tell the model to match
   * the tone answer against this library, so the two wordings are best kept close.
   */
  label: string;
  /**
   * Carries more than atmosphere: it also says which briefs the direction suits or does not suit,
   * as the editorial entry does when it rules itself out as the default for dashboards. The model
   * has no separate field for that choice.
   */
  mood: string;
  /**
   * Printed on one line, joined with commas and closed by a full stop that the renderer adds, so
   * entries carry no final punctuation of their own.
   */
  references: readonly string[];
  /**
   * A complete CSS font stack, fallbacks included, with quotes around family names that contain
   * spaces. The renderer adds the property name and the semicolon, so the value must not end in
   * one; the same holds for the other two stacks.
   */
  displayFont: string;
  bodyFont: string;
  /**
   * Left out where a direction needs no separate mono stack, and then its CSS block has no
   * `--font-mono` line at all. Only tech-utility sets it; brutalist-experimental puts its
   * monospace faces into bodyFont instead.
   */
  monoFont?: string;
  /**
   * The Record type demands all six keys, so a direction with a forgotten colour does not compile.
   * The keys match the six tokens that the discovery directives prescribe for brand-spec.md, which
   * lets a template bind a direction or an extracted brand in the same way. Values are plain
   * strings; that they are written in OKLch is a convention which the introduction of the section
   * promises to the model.
   */
  palette: Readonly<Record<'bg' | 'surface' | 'fg' | 'muted' | 'border' | 'accent', string>>;
  /**
   * One bullet is printed for each string. These are rules that the palette and fonts cannot
   * express, such as border weight, radius and how often the accent may appear, and they may
   * contain inline Markdown code.
   */
  posture: readonly string[];
};

/** Visual directions for projects that have neither a brand nor a design system. */
export const DESIGN_DIRECTIONS: readonly DesignDirection[] = [
  {
    id: 'editorial-monocle',
    label: 'Editorial — Monocle / FT magazine',
    mood: 'The feel of a printed magazine: generous whitespace, large serif headlines, and a restrained palette of neutral paper, ink and one accent that the brand justifies. Keep it for briefs that are explicitly editorial or about publishing; it is never the default for commerce, SaaS, dashboards or product utilities.',
    references: ['Monocle', 'The Financial Times Weekend', 'NYT Magazine', "It's Nice That"],
    displayFont: "'Iowan Old Style', 'Charter', Georgia, serif",
    bodyFont: "-apple-system, BlinkMacSystemFont, 'Segoe UI', system-ui, sans-serif",
    palette: {
      bg: 'oklch(98% 0.004 95)',
      surface: 'oklch(100% 0.002 95)',
      fg: 'oklch(20% 0.018 70)',
      muted: 'oklch(48% 0.012 70)',
      border: 'oklch(90% 0.006 95)',
      accent: 'oklch(52% 0.10 28)',
    },
    posture: [
      'Serif display, sans body, mono only for metadata.',
      'No shadows and no rounded cards: borders and whitespace carry the layout.',
      'One decisive image, cropped only at the bottom.',
      'Kickers and eyebrow lines in uppercase mono; one accent colour, used at most twice; no peach, pink or orange-beige page washes unless the brand or a reference demands them.',
    ],
  },
  {
    id: 'modern-minimal',
    label: 'Modern minimal — Linear / Vercel',
    mood: 'Quiet, precise and native to software: system fonts, crisp neutral foundations, and a small but visible product palette (primary, secondary, status or accent) so that the result does not look greyscale. The chrome stays restrained; interaction states, illustrations, charts and product moments carry the colour.',
    references: ['Linear', 'Vercel', 'Notion 2024', 'Stripe docs'],
    displayFont: "-apple-system, BlinkMacSystemFont, 'SF Pro Display', system-ui, sans-serif",
    bodyFont: "-apple-system, BlinkMacSystemFont, 'SF Pro Text', system-ui, sans-serif",
    palette: {
      bg: 'oklch(99% 0.002 240)',
      surface: 'oklch(100% 0 0)',
      fg: 'oklch(18% 0.012 250)',
      muted: 'oklch(54% 0.012 250)',
      border: 'oklch(92% 0.005 250)',
      accent: 'oklch(58% 0.18 255)',
    },
    posture: [
      'Letter-spacing of -0.02em on display sizes.',
      'Hairline borders only; shadows only on dropdowns and modals.',
      'Monospace numerals with `font-variant-numeric: tabular-nums`.',
      'A sticky frosted navigation bar and content-led layouts, with one product illustration, device mockup or data visualisation where it explains the product.',
      'A controlled colour system: one primary action colour, one secondary signal and the status colours. Never monochrome or unstyled output, and never a gradient on every card.',
    ],
  },
  {
    id: 'human-approachable',
    label: 'Human / approachable — Airbnb / Duolingo systems',
    mood: 'Friendly and tactile without the generic cosy canvas: a clean neutral background, colours led by the product, generous radii and a clear hierarchy. Suits consumer tools, marketplaces, wellness, education, translation, AI assistants and small SaaS products whose brand gave no palette.',
    references: ['Airbnb', 'Duolingo product surfaces', 'Miro', 'Mercury'],
    displayFont: "'Söhne', 'Avenir Next', -apple-system, BlinkMacSystemFont, system-ui, sans-serif",
    bodyFont: "-apple-system, BlinkMacSystemFont, 'SF Pro Text', system-ui, sans-serif",
    palette: {
      bg: 'oklch(98% 0.004 240)',
      surface: 'oklch(100% 0 0)',
      fg: 'oklch(20% 0.02 240)',
      muted: 'oklch(50% 0.018 240)',
      border: 'oklch(90% 0.006 240)',
      accent: 'oklch(56% 0.12 170)',
    },
    posture: [
      'Sans display with strong weight contrast over a system body face.',
      'Radii of 12–18px on a crisply aligned grid.',
      'A primary action colour, a secondary or domain accent and clear status colours; colour separates panels, states and product moments.',
      'Slight elevation on interactive cards only; gradients and glows only for hero, device or product moments, never as a page-wide beige or pastel wash.',
      'Real product screenshots, data or labelled placeholders in place of generic pastel or beige gradients.',
    ],
  },
  {
    id: 'tech-utility',
    label: 'Tech / utility — Datadog / GitHub',
    mood: 'Dense with data, friendly to monospace, dark or light on a grid. Made for engineers and operators who want information per square inch.',
    references: ['Datadog', 'GitHub', 'Cloudflare dashboard', 'Sentry'],
    displayFont: "-apple-system, BlinkMacSystemFont, 'Inter', 'Segoe UI', system-ui, sans-serif",
    bodyFont: "-apple-system, BlinkMacSystemFont, 'Inter', 'Segoe UI', system-ui, sans-serif",
    monoFont: "'JetBrains Mono', 'IBM Plex Mono', ui-monospace, Menlo, monospace",
    palette: {
      bg: 'oklch(98% 0.005 250)',
      surface: 'oklch(100% 0 0)',
      fg: 'oklch(22% 0.02 240)',
      muted: 'oklch(50% 0.018 240)',
      border: 'oklch(90% 0.008 240)',
      accent: 'oklch(58% 0.16 145)',
    },
    posture: [
      'One sans family for display and body is acceptable here: utility ranks above editorial taste.',
      'Tabular numerals everywhere; mono for code, identifiers and hashes.',
      'Dense tables with hairline borders and no row striping.',
      'Inline status pills (success, warning, danger) on restrained tinted backgrounds.',
      'No hero images, oversized headlines or marketing copy: show the product itself.',
    ],
  },
  {
    id: 'brutalist-experimental',
    label: 'Brutalist / experimental — Are.na / Yale Center for British Art',
    mood: 'Loud type, a visible grid, system sans with one oversized serif: ugliness used as confidence. Suits art, independent, agency and manifesto pages.',
    references: ['Are.na', 'Yale Center for British Art', 'MSCHF', 'Read.cv'],
    displayFont: "'Times New Roman', 'Iowan Old Style', Georgia, serif",
    bodyFont: "ui-monospace, 'IBM Plex Mono', 'JetBrains Mono', Menlo, monospace",
    palette: {
      bg: 'oklch(98% 0.004 240)',
      surface: 'oklch(100% 0 0)',
      fg: 'oklch(15% 0.02 100)',
      muted: 'oklch(40% 0.02 100)',
      border: 'oklch(15% 0.02 100)',
      accent: 'oklch(60% 0.22 25)',
    },
    posture: [
      'The display face is a serif at extreme sizes: `clamp(80px, 12vw, 200px)`.',
      'The body face is monospace.',
      'Borders in the full-strength foreground colour at 1.5–2px, not in muted greys.',
      'Asymmetric layouts: one column at 70%, the other at 30%.',
      'Radius between 0 and 2px; no shadows, no gradients.',
      'Links are underlined and have no hover decoration.',
    ],
  },
];

/**
 * The result ends with a newline, because the lines of the last direction end with an empty
 * string. The discovery template relies on it: it puts the horizontal rule on the line right after
 * this block, and the extra newline yields the blank line between the last posture bullet and the
 * rule.
 */
export function renderDirectionSpecBlock(): string {
  // flatMap merges the line arrays of all directions into this one, so a single join sets every
  // line break. It also passes the index and the array as further arguments, which directionLines
  // ignores; an optional second parameter added there would receive the index.
  return [
    '## Direction library — bind into `:root` when the user picks one',
    '',
    "Each direction carries a palette in OKLch and its font stacks, ready for CSS. Once a direction is selected, they replace the seed template's `:root` block verbatim, with no improvisation. The posture lines describe how the direction behaves (border weight, radius, accent budget); honour them in the layout.",
    '',
    ...DESIGN_DIRECTIONS.flatMap(directionLines),
  ].join('\n');
}

/**
 * Returns separate lines instead of a finished string, so that the caller can join everything at
 * once. The closing empty string separates one direction from the heading of the next.
 */
function directionLines(direction: DesignDirection): string[] {
  const { palette } = direction;
  // For tech-utility, the accent line comes out as `--accent:  oklch(58% 0.16 145);` and the mono
  // stack follows the body font. A direction without monoFont spreads an empty array at that
  // point, which adds no line, where a plain conditional value would leave a blank line or the
  // word undefined in the CSS. The code fence and the `:root` braces are lines of their own, so
  // both pairs must stay balanced when lines are added.
  return [
    `### ${direction.label}  \`(id: ${direction.id})\``,
    '',
    `**Mood:** ${direction.mood}`,
    '',
    `**References:** ${direction.references.join(', ')}.`,
    '',
    '**Palette (drop into `:root`):**',
    '',
    '```css',
    ':root {',
    `  --bg:      ${palette.bg};`,
    `  --surface: ${palette.surface};`,
    `  --fg:      ${palette.fg};`,
    `  --muted:   ${palette.muted};`,
    `  --border:  ${palette.border};`,
    `  --accent:  ${palette.accent};`,
    '',
    `  --font-display: ${direction.displayFont};`,
    `  --font-body:    ${direction.bodyFont};`,
    ...(direction.monoFont ? [`  --font-mono:    ${direction.monoFont};`] : []),
    '}',
    '```',
    '',
    '**Posture:**',
    ...direction.posture.map((rule) => `- ${rule}`),
    '',
  ];
}
