/*
 * Renders the prompt's context sections: memory, instructions, design system, craft rules and
 * skill. Each exported function supplies a heading and an introduction and hands the caller's text
 * to one shared builder, which returns the empty text when there is nothing to show. Blocks can
 * therefore be concatenated in sequence without checking which are present. The introductions also
 * settle which block wins when two disagree, so a change of precedence in one usually has to be
 * matched in the others.
 */
import { derivePreflight } from './preflight.ts';
import type { PromptVariant } from './variant.ts';

type Text = string | null | undefined;

/** Every block brings the blank lines in front of it; one whose text is blank is empty. */
function headingBlock(heading: string, introduction: string, text: Text, fence?: string): string {
  // Null, undefined and text made only of blanks all end here, so a heading and its introduction
  // never appear without a body.
  const body = text?.trim();
  if (!body) return '';
  // A fence name wraps the body as a code block in that language, so CSS or HTML reads as source;
  // without one the body joins the prompt as Markdown.
  const framed = fence ? `\`\`\`${fence}\n${body}\n\`\`\`` : body;
  return `\n\n${heading}\n\n${introduction}\n\n${framed}`;
}

/**
 * A missing or empty title leaves the heading bare; the title "Blue" turns "## Active skill" into
 * "## Active skill — Blue".
 */
const titled = (heading: string, title: Text) => (title ? `${heading} — ${title}` : heading);

/**
 * Memory yields to the brand on tokens and to the skill on workflow, but stays authoritative for
 * tone and for facts about the user.
 */
export function memoryBlock(memory: Text): string {
  return headingBlock(
    '## Personal memory (auto-extracted from past chats)',
    "These facts were gathered from the user's earlier chats; the user can edit them in the settings panel. They are preferences and context, not hard rules: where one clashes with the active design system's tokens, the brand wins; where one clashes with the active skill's workflow, the skill wins. They stay authoritative for tone, voice, terminology and what the user has said about themselves and their goals. Never ask again for anything already recorded here.",
    memory,
  );
}

export function userInstructionsBlock(instructions: Text): string {
  return headingBlock(
    '## Custom instructions (user-level)',
    "The user's persistent instructions. They apply as defaults to every project; where a project-level instruction contradicts one, the project-level instruction wins.",
    instructions,
  );
}

/**
 * States the same precedence as the user-level block, seen from the other side; the two texts must
 * keep agreeing.
 */
export function projectInstructionsBlock(instructions: Text): string {
  return headingBlock(
    '## Custom instructions (project-level)',
    'Instructions for this project only. They take precedence over user-level ones wherever both address the same topic: if the user level says spaces and the project level says tabs, use tabs.',
    instructions,
  );
}

export function designSystemBlock(designMd: Text, title: Text): string {
  return headingBlock(
    titled('## Active design system', title),
    "The DESIGN.md below is authoritative for colour, typography, spacing and component rules. Use no tokens outside its palette. When you copy the active skill's seed template, bind these tokens into its `:root` block before you generate any layout.",
    designMd,
  );
}

/**
 * Complements the DESIGN.md block: that one carries the prose, this one the exact values to paste.
 * Each is rendered on its own, so either may be absent.
 */
export function designTokensBlock(tokensCss: Text, title: Text): string {
  return headingBlock(
    titled('## Active design system tokens', title),
    `This is the brand's tokens.css contract: every \`:root\` custom property and any scoped override such as \`:root[lang=...]\`. **Paste the unscoped \`:root { ... }\` block verbatim into the artifact's first \`<style>\`, so that every \`var(--*)\` reference resolves.**

Add no tokens, redefine no values, and write no raw hex colours outside that \`:root\` block. DESIGN.md is the prose; this block is the binding contract.`,
    tokensCss,
    'css',
  );
}

export function referenceFixtureBlock(componentsHtml: Text, title: Text): string {
  return headingBlock(
    titled('## Reference fixture', title),
    'A self-contained artifact worked out in this design system. Match its component shapes in new artifacts: button structure, card structure, type-scale rhythm, focus ring and spacing cadence. Copying fragments is encouraged, as long as their `var(--*)` references stay intact.',
    componentsHtml,
    'html',
  );
}

/**
 * Section names go into the heading: ["type", "colour"] gives "— type, colour". An empty list
 * joins to the empty text and adds nothing.
 */
export function craftBlock(craft: Text, sections: readonly string[] | null | undefined): string {
  return headingBlock(
    titled('## Active craft references', sections?.join(', ')),
    'Craft rules are universal: they apply on top of the design system, whatever the brand. DESIGN.md decides which tokens to use; craft decides how to use them. On a conflict the brand wins for token values, while craft still governs whatever the brand does not override, such as letter-spacing, caps on accent overuse and anti-slop patterns.',
    craft,
  );
}

export function skillBlock(skill: Text, name: Text, variant: PromptVariant): string {
  // The preflight is derived before the builder checks the body, hence the fallback to an empty
  // text. For a blank skill its result is discarded with the rest of the block.
  return headingBlock(
    titled('## Active skill', name),
    `Follow this skill's workflow exactly.${derivePreflight(skill ?? '', variant)}`,
    skill,
  );
}
