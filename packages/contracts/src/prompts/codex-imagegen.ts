/*
 * Builds the prompt section that tells the Codex agent to try its built-in image generation first.
 * The model table is narrowed to the ids Codex can draw with, the project's own choice is looked
 * up among them, and the text is rendered when agent, project kind and model all fit. The
 * functions share no state: each call works from the metadata and table it is given. An empty text
 * stands for "no override", so a caller can append the result without a test.
 */
import type { ProjectMetadata } from '../projects.ts';
import { RULE_SEPARATOR } from './markdown.ts';
import type { MediaModelRow } from './texts/media-contract.ts';

/** The image models that Codex can draw with by itself, out of the image-model table. */
export function codexImagegenModelIds(imageModels: readonly MediaModelRow[]): string[] {
  // Both conditions must hold: an id with the right prefix under another provider is dropped, and
  // so is an openai model with a different prefix. The order of the table is kept.
  return imageModels
    .filter(({ id, provider }) => provider === 'openai' && id.startsWith('gpt-image-'))
    .map(({ id }) => id);
}

/** The project's image model when Codex can draw with it, else the empty text. */
export function resolveCodexImagegenModelId(
  metadata: ProjectMetadata | null | undefined,
  imageModels: readonly MediaModelRow[],
): string {
  // Metadata is unchecked, so a number or a missing member becomes the empty text. Outer blanks
  // are trimmed before the lookup.
  const model = typeof metadata?.imageModel === 'string' ? metadata.imageModel.trim() : '';
  // The match is exact and case-sensitive. An empty choice can't match, because every listed id
  // starts with "gpt-image-".
  return codexImagegenModelIds(imageModels).includes(model) ? model : '';
}

export function shouldRenderCodexImagegenOverride(
  agentId: string | null | undefined,
  metadata: ProjectMetadata | null | undefined,
  imageModels: readonly MediaModelRow[],
): boolean {
  // The agent id is compared without regard to case or outer blanks, so " Codex " passes, while
  // the kind must be exactly "image".
  return (
    agentId?.trim().toLowerCase() === 'codex' &&
    metadata?.kind === 'image' &&
    resolveCodexImagegenModelId(metadata, imageModels) !== ''
  );
}

/** Empty unless Codex works on an image project whose model it can draw with. */
export function renderCodexImagegenOverride(
  agentId: string | null | undefined,
  metadata: ProjectMetadata | null | undefined,
  imageModels: readonly MediaModelRow[],
): string {
  if (!shouldRenderCodexImagegenOverride(agentId, metadata, imageModels)) return '';
  // The guard has already found a non-empty id for these same arguments, so the text can't name a
  // blank model.
  return RULE_SEPARATOR + overrideText(resolveCodexImagegenModelId(metadata, imageModels));
}

function overrideText(modelId: string): string {
  // The model id is filled in twice, in the introduction and in the fallback command. The
  // CODEX_HOME expression with braces needs its backslash, or the template literal would evaluate
  // it; the other shell variables have no brace after the dollar sign and need none.
  return `## Codex built-in imagegen override (load-bearing — Codex only)

The active agent is Codex, and this image project selected the model
\`${modelId}\`.

For the first attempt, use Codex's built-in image generation instead of
\`"$VX_NODE_BIN" "$VX_BIN" media generate\`. This is an exception to the media
generation contract and to the dispatcher wording of the active image skill.

Do not require, request or mention \`OPENAI_API_KEY\` before you have tried the
built-in path. Form the final image prompt from the project metadata, the
reference prompt template, the aspect ratio, the style notes and the user's
current brief. Take the output path that the built-in result returns as the
source; only when it gives no usable path, search
\`\${CODEX_HOME:-$HOME/.codex}/generated_images/.../ig_*.png\`. Never leave an
asset that the project refers to only under \`$CODEX_HOME\`.

Copy or move the chosen file into \`$VX_PROJECT_DIR\` under a short descriptive
file name, and verify that exactly this destination file exists before you
claim success. When reading the source, creating the destination folder,
copying, moving or verifying fails, report the exact source path, the
destination path and the access or copy error, then stop. Do not claim success,
fall back silently, or offer the OpenAI or Azure fallback once an image exists
and only its copy into the project failed: a fallback may create a different
image, so it takes the user's explicit choice in a later turn.

Once the file exists in the project folder, reply with its project-local name
and a short summary of the prompt you used. Emit no \`<artifact>\` block for
media.

When built-in generation is unavailable, or fails before it produces an image,
show the actual failure message and ask the user once for confirmation before
you fall back to the API-key provider path (OpenAI or Azure) through
\`"$VX_NODE_BIN" "$VX_BIN" media generate --surface image --model ${modelId}\`.
Never fall back silently.`;
}
