/*
 * Derives a display kind and a media type from a file name's extension, through two separate
 * tables. One helper lowercases the extension for both, so their keys must be lower case and
 * include the dot. An extension may be in one table only: `.jsx` has a media type, yet its kind
 * falls back to `binary`.
 */
import { posix } from 'node:path';

const KIND_BY_EXTENSION: Readonly<Record<string, string>> = {
  '.html': 'html',
  '.htm': 'html',
  '.svg': 'sketch',
  '.png': 'image',
  '.jpg': 'image',
  '.jpeg': 'image',
  '.gif': 'image',
  '.webp': 'image',
  '.avif': 'image',
  '.mp4': 'video',
  '.mov': 'video',
  '.webm': 'video',
  '.mp3': 'audio',
  '.wav': 'audio',
  '.m4a': 'audio',
  '.md': 'text',
  '.txt': 'text',
  '.js': 'code',
  '.mjs': 'code',
  '.cjs': 'code',
  '.ts': 'code',
  '.tsx': 'code',
  '.json': 'code',
  '.css': 'code',
  '.py': 'code',
  '.pdf': 'pdf',
  '.docx': 'document',
  '.pptx': 'presentation',
  '.xlsx': 'spreadsheet',
};

export const EXT_MIME: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.htm': 'text/html; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.cjs': 'text/javascript; charset=utf-8',
  '.jsx': 'text/javascript; charset=utf-8',
  '.tsx': 'text/javascript; charset=utf-8',
  '.ts': 'text/typescript; charset=utf-8',
  '.py': 'text/x-python; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.md': 'text/markdown; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.pdf': 'application/pdf',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  '.xlsx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.avif': 'image/avif',
  '.mp4': 'video/mp4',
  '.mov': 'video/quicktime',
  '.webm': 'video/webm',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.m4a': 'audio/mp4',
};

/** What the user interface shows a project file as. Takes the whole project-relative name. */
export function kindFor(name: string): string {
  // Comes before the table, which would see only `.json` and answer `code`.
  if (name.endsWith('.sketch.json')) return 'sketch';
  const kind = KIND_BY_EXTENSION[extensionOf(name)] ?? 'binary';
  // The name includes its folders, so only an image at the top of the project qualifies:
  // `assets/sketch-1.png` stays an image.
  return kind === 'image' && name.startsWith('sketch-') ? 'sketch' : kind;
}

export function mimeFor(name: string): string {
  return EXT_MIME[extensionOf(name)] ?? 'application/octet-stream';
}

/**
 * The patterns leave the end open, so a `; charset=utf-8` does not matter. The suffix test is what
 * lets `image/svg+xml` count as text.
 */
export function isTextualMime(mime: string): boolean {
  return (
    /^text\//i.test(mime) ||
    /^application\/(json|javascript|typescript|xml|x-(yaml|toml|httpd-php|sh))\b/i.test(mime) ||
    /\+(json|xml)/i.test(mime)
  );
}

/**
 * A name that is nothing but a leading dot and letters, such as `.html`, has no extension and gets
 * the fallbacks.
 */
function extensionOf(name: string): string {
  return posix.extname(name).toLowerCase();
}
