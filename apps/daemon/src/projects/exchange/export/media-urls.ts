import { resolveAssetPath } from './asset-paths.ts';
import { RELATIVE_IMPORT } from './inline-blocks.ts';

export interface MediaAsset {
  /** In bytes. */
  size: number;
  mime: string;
  readBytes(): Promise<Buffer | undefined>;
}

/** Opens a project-relative path. Neither it nor `readBytes` raises. */
export type MediaAssetReader = (path: string) => Promise<MediaAsset | undefined>;

/** A comment or another text, which stays; or the beginning of a reference, then the reference. */
const CSS_REFERENCE =
  /\/\*[\s\S]*?(?:\*\/|$)|((?:url\(|@import)\s*["']|url\(\s*)((?<=")[^"]*|(?<=')[^']*|[^"'()\s]+)|"[^"\n]*"|'[^'\n]*'/gi;

/**
 * Turns references to project files into data URLs, of which all together take at most `room`
 * characters. A reference stays when its file is missing or too large.
 */
export class MediaUrls {
  readonly #openFile: MediaAssetReader;
  readonly #maxFileBytes: number;
  readonly #urls = new Map<string, string | undefined>();
  #room: number;

  constructor(openFile: MediaAssetReader, maxFileBytes: number, room: number) {
    this.#openFile = openFile;
    this.#maxFileBytes = maxFileBytes;
    this.#room = room;
  }

  async embed(reference: string, ownerFileName: string): Promise<string> {
    const path = resolveAssetPath(reference, ownerFileName);
    if (!path) return reference;
    if (!this.#urls.has(path)) {
      // Until it is read, a file that imports itself finds nothing.
      this.#urls.set(path, undefined);
      this.#urls.set(path, await this.#read(path));
    }
    const url = this.#urls.get(path);
    if (!url || url.length > this.#room) return reference;
    this.#room -= url.length;
    const fragment = reference.indexOf('#');
    return fragment < 0 ? url : url + reference.slice(fragment);
  }

  embedInStyles(css: string, ownerFileName: string): Promise<string> {
    return replaceEach(css, CSS_REFERENCE, async ([whole, before, reference]) =>
      before && reference ? before + (await this.embed(reference, ownerFileName)) : whole,
    );
  }

  embedInModule(code: string, ownerFileName: string): Promise<string> {
    return replaceEach(code, RELATIVE_IMPORT, async ([, before = '', reference = '']) => {
      return before + (await this.embed(reference, ownerFileName));
    });
  }

  async #read(path: string): Promise<string | undefined> {
    const file = await this.#openFile(path);
    if (!file || file.size > Math.min(this.#maxFileBytes, this.#room)) return undefined;
    let bytes = await file.readBytes();
    if (!bytes) return undefined;
    if (file.mime.startsWith('text/css')) {
      bytes = Buffer.from(await this.embedInStyles(bytes.toString('utf8'), path));
    } else if (file.mime.startsWith('text/javascript')) {
      bytes = Buffer.from(await this.embedInModule(bytes.toString('utf8'), path));
    }
    return `data:${file.mime.replaceAll(' ', '')};base64,${bytes.toString('base64')}`;
  }
}

/** One after another, as the replacements may depend on each other. */
export async function replaceEach(
  text: string,
  pattern: RegExp,
  replacementOf: (match: RegExpExecArray) => Promise<string>,
): Promise<string> {
  const pieces: string[] = [];
  let position = 0;
  for (const match of text.matchAll(pattern)) {
    pieces.push(text.slice(position, match.index), await replacementOf(match));
    position = match.index + match[0].length;
  }
  pieces.push(text.slice(position));
  return pieces.join('');
}
