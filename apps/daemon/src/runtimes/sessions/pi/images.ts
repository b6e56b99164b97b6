import { readFileSync, realpathSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import { isInside } from '@vantrel/platform/files';

export interface PiImage {
  type: 'image';
  /** Base64. */
  data: string;
  mimeType: string;
}

const MAX_IMAGE_COUNT = 10;
const MAX_TOTAL_IMAGE_BYTES = 20 * 1024 * 1024;
const MIME_TYPES: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
};

/** The images that one prompt may carry, in their order; whatever can't be used is left out. */
export function collectImages(paths: readonly string[], uploadRoot?: string): PiImage[] {
  const images: PiImage[] = [];
  let bytesLeft = MAX_TOTAL_IMAGE_BYTES;
  for (const path of paths) {
    if (images.length >= MAX_IMAGE_COUNT) break;
    const image = readImage(path, uploadRoot, bytesLeft);
    if (!image) continue;
    images.push({ type: 'image', data: image.data.toString('base64'), mimeType: image.mimeType });
    bytesLeft -= image.data.byteLength;
  }
  return images;
}

function readImage(
  path: string,
  uploadRoot: string | undefined,
  maxBytes: number,
): { data: Buffer; mimeType: string } | undefined {
  if (!path) return undefined;
  try {
    const file = realpathSync(path);
    const stats = statSync(file);
    const mimeType = MIME_TYPES[extname(file).toLowerCase()];
    if (!stats.isFile() || !mimeType || stats.size > maxBytes) return undefined;
    if (uploadRoot && !isInside(realpathSync(uploadRoot), file)) return undefined;
    return { data: readFileSync(file), mimeType };
  } catch {
    // An upload that is gone or unreadable must not keep the prompt from the agent.
    return undefined;
  }
}
