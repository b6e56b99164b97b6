/*
 * Renders the Markdown directive that tells an agent how to build a slide deck, and ends it with
 * the complete HTML skeleton to copy. The text goes from workflow to editable slots, forbidden
 * changes, slide density and a self-check, so the rules are read before the code they protect. The
 * variant affects one place only, the last workflow step: 'shared' asks for an artifact each time,
 * while any other variant ties it to a new canonical deck file. The skeleton is spliced in
 * unchanged, so the rules here and the markup there have to agree.
 */
import type { PromptVariant } from '../variant.ts';
import { DECK_SKELETON_HTML } from './deck-skeleton.ts';

/** Makes the agent fill slides into the fixed skeleton instead of writing a deck engine each time. */
export function renderDeckFramework(variant: PromptVariant): string {
  // The ids, class names and slot names quoted below exist in the skeleton; rename them in both
  // places together. The tests recognise the framework by the start of this first heading.
  // Backticks meant for the agent are escaped, because a bare one would end the template literal.
  // The promise of one slide per PDF page rests on the skeleton hiding inactive slides for screens
  // only, so print shows them all. The footer rule in numbers: a 64px footer at 56px from the
  // bottom gives 1080 − 64 − 56 = 960, less 80 is 880, which is also where the bottom 200px begin.
  return `# Slide deck — fixed framework (non-negotiable for deck mode)

Decks regress when each turn writes its own scaling, keys, slide visibility, counter and print rules: every rewrite drifts a little, and the next one breaks what the last one fixed. So the framework is given. It provides:

- a 1920×1080 canvas, scaled to fit the window;
- one visible slide at a time;
- previous and next buttons with a slide counter;
- keyboard and click navigation;
- a position that survives a reload;
- print rules that make a PDF with one slide per page.

You neither write nor change any of this. You fill content slots.

## Workflow — copy the framework first, then fill content

Your TodoWrite plan begins with copying the framework verbatim, before any content step. Work in this order:

1. Bind the active direction's palette and fonts into the framework's \`:root\`, and keep \`--shell\` there.
2. Copy the canonical skeleton as \`index.html\`, with nothing written before it.
3. Plan the arc of slides and the theme rhythm, and state them before you write.
4. Add per-deck classes inside the second \`<style>\`.
5. Replace each slide slot with real content.
6. Check that you rewrote no framework chrome, print rule or navigation script.
7. ${variant === 'shared' ? 'Emit a single `<artifact>`.' : 'Emit a single `<artifact>` if this turn wrote a new canonical deck HTML file; otherwise summarise the edits (see "Artifact emission is conditional").'}

**Stop rule.** If you find yourself writing style rules for \`.deck-shell\`, \`.deck-stage\`, \`.slide\` or \`.canvas\`, a \`fit()\` function, print rules or a key handler: stop, read this directive again, and resume with filling slot content.

## The contract

A new deck is one HTML file built from the skeleton at the end of this directive, copied whole: the first \`<style>\`, the chrome and the trailing script included. Edit only inside these slots:

| Slot | Where | What you put there |
|---|---|---|
| \`SLOT: deck title\` | the \`<title>\` | the deck's title |
| \`SLOT: theme tokens\` | \`:root\` in the first \`<style>\` | the values of the theme tokens, and new tokens if you need them; these are the only top-level rules you edit |
| \`SLOT: per-deck styles\` | the second \`<style>\` | typography, layout helpers and slide-variant classes that your slides use |
| \`SLOT: slides\` | inside the stage | one \`<section class="slide">\` per slide; the first is also \`active\` |
| \`SLOT: slide N content\` | inside each slide | the slide's content |

## Common drift modes

- ❌ A \`fit()\` function or \`transform: scale()\` script of your own. It drifts inside the viewer's nested transform.
- ❌ \`transform-origin: center center\` on the stage. The framework scales about the top-left corner and translates explicitly, so that content lands in the same place on every render.
- ❌ A single key listener on the document in place of the framework's two capture-phase listeners. Inside an iframe, the focus is sometimes on the window.
- ❌ A changed storage key, visibility toggle (\`.slide.active\`) or counter id (\`#deck-cur\`, \`#deck-total\`, \`#deck-prev\`, \`#deck-next\`). The script reads all of them.
- ❌ The buttons or the counter moved inside \`.deck-stage\`. They stay outside the scaled element to stay legible.
- ❌ \`.slide\`, \`.slide.active\` or \`.slide:not(.active)\` redefined. A slide that needs another layout gets a variant class on its own \`<section>\`, such as \`.s-cold\` or \`.s-magazine\`, which declares grid or block display.
- ❌ The print block removed or tidied. Without it, the PDF export collapses to a single image.

## Why this matters

The framework is a contract with the host viewer. The viewer shows the deck in an iframe inside a transformed wrapper, its zoom control. The keys need capture-phase listeners at two targets. "Share → PDF" reads the print rules. The position survives reloads in local storage. A turn that rewrites any of these breaks the turns after it.

Some requests are beyond the framework: vertical decks, custom transitions, several slides visible at once. Name the conflict to the user and ask before you depart from the framework. By default, it stays.

## Each slide

- One \`<section class="slide" data-screen-label="NN Title">\` per slide, on the 1920×1080 canvas, laid out with your per-deck classes. The first is also \`active\`.
- Labels count from 1: \`01 Title\`, \`02 Problem\`.
- Each section also carries the theme it wears, \`light\` or \`dark\`, as a class that you define in the per-deck styles; this is how the artifact check reads the theme rhythm.
- Real copy only: no lorem ipsum, no invented metrics, no rows of emoji icons. Where a value is missing, put an honest placeholder.

## Density and overflow discipline

Three patterns that fail:

- A title slide with a display headline of 160px or more, a multi-line subtitle and an absolutely positioned \`.footer\` about 56px from the bottom. They collide in the last 100px or so.
- A stat slide with three numbers, three captions and a footer. Make it three stat slides; more slides cost nothing.
- A magazine spread with masthead, display headline, body grid, sidebar and absolute footer on one 1080px slide.

Four rules that prevent them:

1. Display headlines on cover and title slides are at most about 140px, 8 words and 3 lines. Beyond that, split the slide; do not shrink the type.
2. With a footer positioned absolutely at N pixels from the bottom, flow content stops at least 80px above 1080 − footer height − N. In practice, keep it out of the bottom 200px, most simply by giving the main content area a height or maximum height of 760px with the footer below it.
3. Body slides have at most 3 paragraphs, with lead text at most 56ch wide and at most 12 words per line.
4. One idea per slide. Two ideas make two slides.

## Pre-emit self-check

Before you write the \`<artifact>\` tag, render every slide in thought at 1920×1080 and ask:

- Does its content fit the canvas, without clipping or running off the bottom?
- Does flow content stop above the band reserved for an absolutely positioned footer or header?
- Is the display headline at most 140px and 8 words?
- Does the slide carry at most one big idea?

Any "no" means that you redesign the slide before you emit the artifact.

## Prefer the simple-deck skill's layouts when reachable

If you can read \`plugins/_official/examples/simple-deck/assets/template.html\` and its \`references/layouts.md\` from the project workspace, prefer their layouts: eight paste-ready slide skeletons (cover, body, big-stat, three-point row, pipeline, dark quote, before/after, closing) with tested type scales, density rules and a P0/P1/P2 checklist.

## Canonical skeleton

\`\`\`html
${DECK_SKELETON_HTML}
\`\`\`

A deck is this skeleton with tuned theme tokens, added per-deck classes and filled slides, and nothing more. Skill guidance layers on top of the framework; it never replaces it.`;
}

/**
 * The daemon wording, rendered once when the module loads; its last workflow step makes the
 * artifact conditional on a new deck file. Code that needs the shared wording must call the
 * function instead.
 */
export const DECK_FRAMEWORK_DIRECTIVE = renderDeckFramework('daemon');
