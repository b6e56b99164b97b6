/*
 * Builds the sentence that sends the agent to a skill's side files before it uses another tool. It
 * searches the skill body for known file names, and the variant decides which names count and how
 * the closing gate is worded.
 */
import type { PromptVariant } from './variant.ts';

/**
 * `mention` is the text searched for, `path` the text printed. A body that says just
 * "connector-policy.md" still yields `references/connector-policy.md`, and one with the full path
 * matches too.
 */
type SideFile = { path: string; mention: string };

const inFolder = (path: string): SideFile => ({ path, mention: path });

const SEED_FILES = [
  'assets/template.html',
  'references/layouts.md',
  'references/themes.md',
  'references/components.md',
  'references/checklist.md',
].map(inFolder);

const LIVE_ARTIFACT_FILES: readonly SideFile[] = [
  inFolder('references/artifact-schema.md'),
  { path: 'references/connector-policy.md', mention: 'connector-policy.md' },
  { path: 'references/refresh-contract.md', mention: 'refresh-contract.md' },
];

const CANVAS_FILE: SideFile = {
  path: 'references/html-in-canvas.md',
  mention: 'html-in-canvas.md',
};

/**
 * What to read before any other tool, taken from the side files that a skill body mentions.
 * Begins with a space, since it continues a sentence; empty when none is mentioned.
 */
export function derivePreflight(skillBody: string, variant: PromptVariant = 'daemon'): string {
  const shared = variant === 'shared';
  // The files appear in the order of these lists, not in that of the skill body. Under "daemon", a
  // body that mentions only live-artifact references gives an empty result.
  const files = [...SEED_FILES, ...(shared ? LIVE_ARTIFACT_FILES : []), CANVAS_FILE]
    .filter(({ mention }) => skillBody.includes(mention))
    .map(({ path }) => `\`${path}\``);
  if (files.length === 0) return '';
  return [
    ' **Pre-flight (do this before any other tool):**',
    `with your plan laid out, read ${files.join(', ')} through the path given in the skill-root preamble.`,
    ...(shared ? [WRAPPER_COMMANDS] : []),
    'The seed template defines the class system you paste into, and the layouts file is the only acceptable source of section, screen and slide skeletons.',
    shared
      ? 'The checklist and the live-artifact references are the gate to pass before you emit an `<artifact>` or register a live artifact.'
      : 'The checklist is the P0/P1/P2 gate to pass before you emit an `<artifact>`.',
    'Skipping this step is the first reason why output regresses to generic AI-slop.',
  ].join(' ');
}

/**
 * Read only when `derivePreflight` runs, so that function must not be called before this module
 * has finished loading.
 */
const WRAPPER_COMMANDS =
  "When the skill asks for daemon wrapper commands, use the runtime tool environment documented further on: it gives the daemon's address and says whether a run-scoped tool token is available, without exposing the token's internals.";
