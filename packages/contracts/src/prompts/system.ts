/*
 * Joins the system prompt of a daemon run from blocks that are rendered elsewhere. Each renderer
 * gets its part of the input and returns finished text, or an empty string where the block does
 * not apply, and the results are concatenated in a fixed order. Layers common to both prompt
 * variants come from the shared helpers, called with 'daemon'; model tables and the critique panel
 * renderer are passed in by the caller, so this code need not import them.
 */
import type { CritiqueConfig } from '../critique.ts';
import { renderCodexImagegenOverride } from './codex-imagegen.ts';
import {
  craftBlock,
  designSystemBlock,
  designTokensBlock,
  referenceFixtureBlock,
} from './context-blocks.ts';
import { type ConnectedMcpServer, renderConnectedExternalMcpDirective } from './external-mcp.ts';
import {
  isMediaRun,
  mediaBlock,
  openingBlocks,
  type SharedPromptInput,
  taskBlocks,
} from './layers.ts';
import { type MediaModelTables, renderMediaGenerationContract } from './texts/media-contract.ts';

export { OFFICIAL_DESIGNER_PROMPT as BASE_SYSTEM_PROMPT } from './texts/designer-charter.ts';

export type SystemPromptInput = SharedPromptInput & {
  /**
   * Passed on as given. Matching tolerates case and surrounding blanks: ' Codex ' still gets the
   * override in the tests.
   */
  agentId?: string | null;
  /** Whether the Codex override joins the prompt here; a caller that puts it last by itself says false. */
  includeCodexImagegenOverride?: boolean;
  /**
   * Tokens and fixture are separate blocks from the design system body, but all three carry the
   * same designSystemTitle in their headings.
   */
  designSystemTokensCss?: string | null;
  designSystemFixtureHtml?: string | null;
  craftBody?: string | null;
  /**
   * Names the sections for the heading of the craft block; typography and color give "typography,
   * color".
   */
  craftSections?: readonly string[] | null;
  /**
   * The panel needs this config enabled and both the brand and the skill below. If one is missing,
   * the panel is left out without an error.
   */
  critique?: CritiqueConfig | null;
  critiqueBrand?: CritiqueBrand | null;
  critiqueSkill?: CritiqueSkill | null;
  connectedExternalMcp?: readonly ConnectedMcpServer[] | null;
};

export type CritiqueBrand = { name: string; design_md: string };
export type CritiqueSkill = { id: string };

/** What the prompt takes from subsystems above this package. */
export type PromptSources = {
  /**
   * Used twice: the whole table for the media contract, its image list for the Codex override.
   */
  mediaModels: MediaModelTables;
  /**
   * Optional: without a renderer the prompt is composed as usual, only without a critique panel.
   */
  renderPanelPrompt?: (panel: {
    cfg: CritiqueConfig;
    brand: CritiqueBrand;
    skill: CritiqueSkill;
  }) => string;
};

/** The system prompt of a chat run. The order of the blocks sets their precedence. */
export function composeSystemPrompt(input: SystemPromptInput, sources: PromptSources): string {
  const title = input.designSystemTitle;
  const { mediaModels } = sources;
  // Nothing is put between the blocks, so each one must bring its own leading blank lines, and an
  // empty string leaves no trace. The Codex override is compared strictly with false, so a caller
  // that omits the flag or passes undefined still gets it.
  return [
    ...openingBlocks(input, 'daemon'),
    designSystemBlock(input.designSystemBody, title),
    designTokensBlock(input.designSystemTokensCss, title),
    referenceFixtureBlock(input.designSystemFixtureHtml, title),
    craftBlock(input.craftBody, input.craftSections),
    ...taskBlocks(input, 'daemon'),
    mediaBlock(input, renderMediaGenerationContract(mediaModels)),
    input.includeCodexImagegenOverride === false
      ? ''
      : renderCodexImagegenOverride(input.agentId, input.metadata, mediaModels.image),
    critiquePanelBlock(input, sources),
    renderConnectedExternalMcpDirective(input.connectedExternalMcp),
  ].join('');
}

function critiquePanelBlock(input: SystemPromptInput, sources: PromptSources): string {
  const { critique: cfg, critiqueBrand: brand, critiqueSkill: skill } = input;
  // An enabled critique is still dropped for media runs. The early return also narrows the types,
  // so the call below receives a config, brand and skill that are certainly present.
  if (!cfg?.enabled || !brand || !skill || isMediaRun(input) || !sources.renderPanelPrompt)
    return '';
  // The renderer returns bare text, so the separating empty line is added here; for the skill
  // 'poster' the test's stub yields "# Panel for poster" after two newlines.
  return `\n\n${sources.renderPanelPrompt({ cfg, brand, skill })}`;
}
