/*
 * Replaces the stylesheet links and script references of a page with the text of the project files
 * they name. The page is measured first, then scanned for candidates, whose offsets point into the
 * unchanged HTML. Their files are read side by side against one shared byte total, and the page is
 * finally put together from the pieces between the offsets and the finished blocks. A file that is
 * missing or too large leaves its reference as it was, while a page over a limit rejects with
 * InlineAssetsLimitError.
 */
import { runWithConcurrency } from '@vantrel/platform/concurrency';
import { resolveAssetPath } from './asset-paths.ts';
import { buildInlineScriptBlock, buildInlineStyleBlock } from './inline-blocks.ts';
import { attributeOf, pageTags } from './page-tags.ts';

/**
 * The export route compares the file's size with this too, before it loads the page.
 */
export const MAX_INLINE_OWNER_BYTES = 2 * 1024 * 1024;
export const MAX_INLINE_ASSET_BYTES = 5 * 1024 * 1024;
export const MAX_INLINE_CANDIDATES = 500;
/**
 * Covers the page together with its assets, and is applied twice: to the bytes read and to the
 * finished output.
 */
export const MAX_INLINE_TOTAL_BYTES = 50 * 1024 * 1024;
export const MAX_INLINE_READ_CONCURRENCY = 8;

export interface InlineLimits {
  maxOwnerBytes?: number;
  maxAssetBytes?: number;
  maxCandidates?: number;
  maxTotalBytes?: number;
  maxReadConcurrency?: number;
}

/**
 * The size is known before reading, so a large file can be turned down without loading it. The
 * text may still turn out longer or shorter.
 */
export interface TextAsset {
  /** In bytes. */
  size: number;
  read(): Promise<string | undefined>;
}

/** Opens a project-relative path. Neither it nor `read` raises: nothing leaves the reference. */
export type TextAssetReader = (path: string) => Promise<TextAsset | undefined>;

export class InlineAssetsLimitError extends Error {
  readonly limit: 'owner' | 'candidates' | 'total';

  constructor(limit: InlineAssetsLimitError['limit'], message: string) {
    super(message);
    this.name = 'InlineAssetsLimitError';
    this.limit = limit;
  }
}

/**
 * `start` and `end` are string offsets, not bytes; for a script, `end` lies past its end tag.
 * `blockOf` gives undefined when the text can't stand in for the reference, as with a module that
 * has relative imports.
 */
interface Candidate {
  start: number;
  end: number;
  path: string;
  blockOf: (text: string) => string | undefined;
}

/** Puts the project's stylesheets and scripts that a page links into the page itself. */
export async function inlineRelativeAssets(
  html: string,
  ownerFileName: string,
  fileReader: TextAssetReader,
  opts: InlineLimits = {},
): Promise<string> {
  const {
    maxOwnerBytes = MAX_INLINE_OWNER_BYTES,
    maxCandidates = MAX_INLINE_CANDIDATES,
    maxTotalBytes = MAX_INLINE_TOTAL_BYTES,
  } = opts;
  // Bytes, not characters: an "é" counts as 2.
  const ownerBytes = Buffer.byteLength(html);
  if (ownerBytes > maxOwnerBytes) {
    throw new InlineAssetsLimitError(
      'owner',
      `owner html ${ownerBytes} bytes exceeds maxOwnerBytes ${maxOwnerBytes}`,
    );
  }
  const candidates = findCandidates(html, ownerFileName);
  // Such a page comes back untouched, and `maxTotalBytes` is not applied to it.
  if (candidates.length === 0) return html;
  if (candidates.length > maxCandidates) {
    throw new InlineAssetsLimitError(
      'candidates',
      `found ${candidates.length} candidates, exceeds maxCandidates ${maxCandidates}`,
    );
  }
  const blocks = await readBlocks(candidates, ownerBytes, fileReader, opts);
  return assemble(html, candidates, blocks, maxTotalBytes);
}

function findCandidates(html: string, ownerFileName: string): Candidate[] {
  const candidates: Candidate[] = [];
  for (const { name, start, end, contentEnd } of pageTags(html)) {
    if (name !== 'link' && name !== 'script') continue;
    const tag = html.slice(start, end);
    const isScript = name === 'script';
    // Unquoted values aren't found, so `href=x.css` stays a link.
    const reference = attributeOf(tag, isScript ? 'src' : 'href')?.value;
    const path = reference && resolveAssetPath(reference, ownerFileName);
    if (!reference || path === undefined) continue;
    if (isScript) {
      // Nine characters are exactly `</script>`. An unclosed script, or an end tag with a space
      // inside, gives no match and stays.
      const endTag = /^<\/script>/i.exec(html.slice(contentEnd, contentEnd + 9))?.[0];
      // A script with text of its own besides the `src` stays; white space alone doesn't count as
      // text.
      if (!endTag || html.slice(end, contentEnd).trim()) continue;
      const blockOf = (text: string) => buildInlineScriptBlock(tag, text);
      candidates.push({ start, end: contentEnd + endTag.length, path, blockOf });
    } else if (/\bstylesheet\b/i.test(attributeOf(tag, 'rel')?.value ?? '')) {
      const blockOf = (text: string) => buildInlineStyleBlock(tag, reference, text);
      candidates.push({ start, end, path, blockOf });
    }
  }
  return candidates;
}

/** The block of each candidate; none where the reference stays. */
async function readBlocks(
  candidates: readonly Candidate[],
  ownerBytes: number,
  fileReader: TextAssetReader,
  {
    maxAssetBytes = MAX_INLINE_ASSET_BYTES,
    maxTotalBytes = MAX_INLINE_TOTAL_BYTES,
    maxReadConcurrency = MAX_INLINE_READ_CONCURRENCY,
  }: InlineLimits,
): Promise<(string | undefined)[]> {
  // Starts with the page itself, so assets get only what it leaves: with 72 bytes of page and a
  // limit of 77, one file of 3 bytes fits and a second doesn't.
  let total = ownerBytes;
  let exceeded = false;
  const blocks = await runWithConcurrency(candidates, maxReadConcurrency, async (candidate) => {
    // Reads that haven't begun are skipped once the page is bound to be refused. The error itself
    // is raised after the loop.
    if (exceeded) return undefined;
    const asset = await fileReader(candidate.path);
    if (!asset || asset.size > maxAssetBytes) return undefined;
    if (total + asset.size > maxTotalBytes) {
      exceeded = true;
      return undefined;
    }
    // Reserved before reading, so that reads side by side can't exceed the total together.
    total += asset.size;
    const text = await asset.read();
    const bytes = text === undefined ? 0 : Buffer.byteLength(text);
    if (text === undefined || bytes > maxAssetBytes) {
      // Gives the reservation back, as nothing of this file enters the page.
      total -= asset.size;
      return undefined;
    }
    // Swaps the announced size for the real one: a file announced with 3 bytes that yields 5 adds
    // 2 more. It can pass the limit only now, hence the second check.
    total += bytes - asset.size;
    if (total > maxTotalBytes) {
      exceeded = true;
      return undefined;
    }
    return candidate.blockOf(text);
  });
  if (exceeded) {
    throw new InlineAssetsLimitError(
      'total',
      `running total exceeded maxTotalBytes ${maxTotalBytes} during reads`,
    );
  }
  return blocks;
}

function assemble(
  html: string,
  candidates: readonly Candidate[],
  blocks: readonly (string | undefined)[],
  maxTotalBytes: number,
): string {
  const pieces: string[] = [];
  let bytes = 0;
  // Tags, escapes and base64 make blocks longer than the files counted during reads, so the output
  // is measured again, before each piece is kept.
  const append = (piece: string) => {
    bytes += Buffer.byteLength(piece);
    if (bytes > maxTotalBytes) {
      throw new InlineAssetsLimitError(
        'total',
        `assembled output ${bytes} bytes exceeds maxTotalBytes ${maxTotalBytes}`,
      );
    }
    pieces.push(piece);
  };
  let position = 0;
  for (const [index, { start, end }] of candidates.entries()) {
    append(html.slice(position, start));
    // Blocks are matched to candidates by index. Where there is none, the original text is copied.
    append(blocks[index] ?? html.slice(start, end));
    // Copying goes on behind the replaced part, which requires candidates in page order without
    // overlaps.
    position = end;
  }
  append(html.slice(position));
  return pieces.join('');
}
