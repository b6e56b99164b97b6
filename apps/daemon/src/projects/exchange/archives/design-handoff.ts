/*
 * Sorts the names of an export's files into lists once and sets the results into one long Markdown
 * template. The counts, file lists and entry file come from that map, while the two pieces of
 * conditional advice come from patterns tested against the names. The screen sizes in the viewport
 * matrix and in the screenshot step are both read from VIEWPORTS, so a change to that table
 * reaches both places. The helpers are pure functions that return finished fragments, so no state
 * is kept and no file is opened.
 */
import { type ProjectFileMap, projectFileMap, VIEWPORTS } from './file-map.ts';

/** The brief for whoever turns the export into a product, made from the names of its files alone. */
export function buildDesignHandoff(names: readonly string[], label: string): string {
  // The map sorts the names itself, so callers may pass them in the order they were found. An
  // empty list works too: the entry becomes index.html and the file lists read "None detected".
  const map = projectFileMap(names);
  // Carries its own backticks because the entry is quoted in several sections. Those in the
  // template are escaped, since a bare one would end the string.
  const entry = `\`${map.entryFile}\``;
  // Everything up to the closing backtick is output, so blank lines and indentation in the
  // template are part of the Markdown. An empty label gives the title "Vantrel project
  // implementation handoff"; a label made of spaces is truthy and would be kept.
  return `# ${label || 'Vantrel project'} implementation handoff

This archive is the source of truth for the production code. Start with ${entry}.

## Implementation target

- Build production UI from the exported design, not a loose reinterpretation of it.
- Keep the typography scale, spacing rhythm, color tokens, radii, shadows, motion timing and component states.
- Replace static placeholders only by real data or functional equivalents.
- Keep the product free of Vantrel chrome, preview labels and design-process annotations.
- Treat this handoff as a visual contract: match pixels and behavior first, refactor later.

## Source map

- Primary entry: ${entry}
- HTML screens detected: ${map.htmlFiles.length}
- Stylesheets detected: ${map.cssFiles.length}
- Script/component files detected: ${map.jsFiles.length}
- Supporting assets detected: ${map.assetFiles.length}

## Responsive contract

Check the implementation against this 2025–2026 viewport matrix:

${VIEWPORTS.map((viewport) => `- ${viewport.label}: ${sizeOf(viewport)}`).join('\n')}

These sizes are breakpoints of one adaptive web experience, not three fixed screenshots. Do not split responsive web into unrelated native screens unless native targets exist. Use semantic layout thresholds, fluid clamp() type and spacing, and container queries. ${responsiveAdvice(map)}

## Design fidelity contract

- Extract reusable tokens before components: background, surface, foreground, muted text, border, accent, radius, shadow, spacing, type scale, and motion duration and easing.
- Map product screens, in-app modules, the optional landing page and optional OS widget surfaces before coding, and keep them separate.
- Match the layout geometry: maximum widths, gutters, grid columns, card proportions, sticky or fixed elements and viewport-specific navigation.
- Keep the real copy, labels and data of the export.
- Keep the interactive affordances: hover, focus, pressed, disabled, loading, validation, copy and share, tabs and accordions, modals and sheets, and keyboard use.
- Keep the accessibility semantics: landmarks, headings, labels and focus order.
- Drop mock-up annotations, frame labels and Vantrel chrome.

## CJX-ready UX contract

- Use \`DESIGN-MANIFEST.json\` as the machine-readable map of screens, modules, widgets, landing pages, tokens, interactions and viewport checks.
- Work screen-file-first, with index.html as a launcher when the manifest marks it so.
- Keep the boundaries between landing.html, app screens, platform screens and OS widget files.
- Accept a single self-contained entry file (${entry}) only for a true single-screen export whose CSS and scripts are structured enough.
- Where there are separate css/ or js/ folders, take them as the source of truth for tokens, components and interactions before porting to React, Vue, SwiftUI, Compose or another stack.
- Do not confuse in-app modules with OS widgets: they are different things.

## Color and brand contract

- The exported tokens and the product's domain are the source of truth for color.
- Add no warm beige, cream, peach, pink or orange-brown background washes unless the export has them as brand or reference colors.
- ${brandAdvice(map)}

## Implementation sequence for AI coding tools

1. Open ${entry} and \`DESIGN-MANIFEST.json\`, and identify every screen, launcher, module and interaction.
2. When there are several HTML screens, map them to separate routes first.
3. Extract a token table from the root and inline styles.
4. Build screens and modules from the largest layout regions down to the controls.
5. Port the responsive behavior and test each breakpoint.
6. Port interactions and states, then replace placeholders by real data.
7. Keep the optional landing page and OS widgets separate.
8. Compare final screenshots at ${screenshotSizes()}.

## Entry points

${fileList(map.htmlFiles)}

## Styles

${fileList(map.cssFiles)}

## Scripts/components

${fileList(map.jsFiles)}

## Assets and supporting files

${fileList(map.assetFiles)}

## Coding checklist for AI tools

1. Inspect ${entry} and \`DESIGN-MANIFEST.json\` first and find the reusable components.
2. Make one route or surface per screen file.
3. Extract colors, type scale, spacing, radius, shadows and motion as tokens.
4. Use real 2025–2026 breakpoints with fluid type and spacing and container-query-aware components, without horizontal overflow.
5. Keep controls, states, forms, validation and copy actions working.
6. Build the domain-specific modules with real states.
7. Keep landing page, product screens and OS widget or quick-access surfaces separate.
8. Reach a visual match before refactoring.
9. Reject shortcuts that flatten the design into generic cards, gradients, placeholder statistics or default typography.
10. When in doubt, keep the exported behavior instead of inventing a pattern.
`;
}

/**
 * Takes just the two numbers, so it can be passed straight to map, whose extra index and array
 * arguments it ignores. The compact mobile entry gives 360×800.
 */
function sizeOf({ width, height }: { width: number; height: number }): string {
  return `${width}×${height}`;
}

/**
 * Leaves out the one foldable size and joins the other eight as a sentence: "360×800, 390×844, …
 * 1440×900 and 1920×1080". The wording needs at least two sizes to remain after the filter,
 * because the last one is set apart behind "and".
 */
function screenshotSizes(): string {
  const sizes = VIEWPORTS.filter(({ category }) => category !== 'foldable-tablet').map(sizeOf);
  return `${sizes.slice(0, -1).join(', ')} and ${sizes.at(-1)}`;
}

/**
 * Joining an empty list gives an empty string, which is falsy and so brings in the fallback line.
 * One name is enough to make the text non-empty.
 */
function fileList(names: readonly string[]): string {
  return names.map((name) => `- \`${name}\``).join('\n') || '- None detected';
}

function responsiveAdvice({ files, htmlFiles, cssFiles }: ProjectFileMap): string {
  // One page or stylesheet is enough. Without either, a folder has to hint at screens:
  // src/main.tsx counts, but a lone app.tsx does not, because the word must be followed by a
  // slash. The words are not anchored at the front, so myapp/main.tsx counts as well.
  const hasLayouts =
    htmlFiles.length > 0 ||
    cssFiles.length > 0 ||
    files.some((name) => /(?:screens?|pages?|components?|app|src)\//i.test(name));
  return hasLayouts
    ? 'Keep the media queries, container queries, fluid clamp() scales and layout changes that the exported files already have.'
    : 'Add responsive rules in the target before shipping.';
}

/**
 * The word must stand directly before the extension but may end a longer name, so src/my-theme.ts
 * and design-tokens.json both match. There is no g flag, so repeated test calls carry no position
 * over from one name to the next.
 */
const BRAND_FILE =
  /(?:design|brand|tokens?|theme|style|tailwind|variables)\.(?:css|scss|sass|less|json|tsx?|jsx?|md)$/i;

/**
 * Files ending in .css count whatever they are called. The pattern matters for exports without
 * them, such as one with tokens.json or theme.scss, which the map lists among the assets. With
 * neither, the advice names the entry file as the place to take colors from.
 */
function brandAdvice({ files, cssFiles, entryFile }: ProjectFileMap): string {
  return cssFiles.length > 0 || files.some((name) => BRAND_FILE.test(name))
    ? 'Inspect the stylesheet or token file for canonical color variables before choosing framework theme tokens.'
    : `Sample the colors from \`${entryFile}\` and turn them into named tokens.`;
}
