import { designSystemBlock } from './context-blocks.ts';
import { mediaBlock, openingBlocks, type SharedPromptInput, taskBlocks } from './layers.ts';
import { renderDesignerCharter } from './texts/designer-charter.ts';
import { SHARED_MEDIA_GENERATION_CONTRACT } from './texts/shared-media-contract.ts';

export const BASE_SYSTEM_PROMPT = renderDesignerCharter('shared');

/** The prompt for programs that run an agent outside the daemon: the same layers, without what only the daemon supplies. */
export function composeSystemPrompt(input: SharedPromptInput): string {
  return [
    ...openingBlocks(input, 'shared'),
    designSystemBlock(input.designSystemBody, input.designSystemTitle),
    ...taskBlocks(input, 'shared'),
    mediaBlock(input, SHARED_MEDIA_GENERATION_CONTRACT),
  ].join('');
}
