/*
 * Rebuilds a page in one pass over its tags: text between them is copied, while attributes, style
 * blocks and module scripts go through one shared MediaUrls, which is given the size limits for
 * the whole page. References are resolved against the file they were written in, which for an
 * inlined stylesheet is not the page.
 */
import { resolveAssetPath } from './asset-paths.ts';
import { MAX_INLINE_ASSET_BYTES, MAX_INLINE_TOTAL_BYTES } from './inline-assets.ts';
import { inlinedReferenceOf, isModule } from './inline-blocks.ts';
import { type MediaAssetReader, MediaUrls, replaceEach } from './media-urls.ts';
import { pageTags } from './page-tags.ts';

const MEDIA_ATTRIBUTES: Readonly<Record<string, readonly string[]>> = {
  script: ['src'],
  img: ['src', 'srcset'],
  source: ['src', 'srcset'],
  video: ['src', 'poster'],
  audio: ['src'],
  track: ['src'],
  input: ['src'],
  embed: ['src'],
  object: ['data'],
  image: ['href', 'xlink:href'],
};
/**
 * The groups are everything up to the opening quote, the attribute's name and its value. The
 * lookbehinds let a value end only at the kind of quote that opened it, so alt="it's" is read
 * whole. Unquoted values do not match.
 */
const QUOTED_ATTRIBUTE = /(\s([^\s=>"']+)\s*=\s*["'])((?<=")[^"]*|(?<=')[^']*)/g;
/** The URL at the beginning of each choice of a `srcset`. */
const SRCSET_URL = /((?:^|,)\s*)([^\s,]+)/g;

/**
 * Puts the project's pictures, films, sounds and fonts, and what its styles and modules import,
 * into a page whose own stylesheets and scripts are inlined.
 */
export async function embedMedia(
  html: string,
  ownerFileName: string,
  openFile: MediaAssetReader,
  { maxAssetBytes = MAX_INLINE_ASSET_BYTES, maxTotalBytes = MAX_INLINE_TOTAL_BYTES } = {},
): Promise<string> {
  // The page's own bytes count towards the total: with a limit of 1000 and a page of 400 bytes,
  // 600 remain for media.
  const urls = new MediaUrls(openFile, maxAssetBytes, maxTotalBytes - Buffer.byteLength(html));
  const pieces: string[] = [];
  // Marks the first character not yet copied. The tags must come in document order, or text would
  // be repeated or lost.
  let position = 0;
  for (const { name, start, end, contentEnd } of pageTags(html)) {
    const tag = html.slice(start, end);
    pieces.push(html.slice(position, start), await embedInTag(tag, name, ownerFileName, urls));
    position = end;
    const content = html.slice(end, contentEnd);
    if (name === 'style') {
      const linked = inlinedReferenceOf(tag);
      // A reference in css/main.css to ../img/a.png means img/a.png, which resolving against the
      // page would miss.
      const owner = (linked && resolveAssetPath(linked, ownerFileName)) || ownerFileName;
      pieces.push(await urls.embedInStyles(content, owner));
      position = contentEnd;
    } else if (name === 'script' && isModule(tag)) {
      pieces.push(await urls.embedInModule(content, ownerFileName));
      position = contentEnd;
    }
  }
  pieces.push(html.slice(position));
  return pieces.join('');
}

function embedInTag(tag: string, tagName: string, owner: string, urls: MediaUrls): Promise<string> {
  return replaceEach(tag, QUOTED_ATTRIBUTE, async ([whole, before = '', attribute = '', value]) => {
    const name = attribute.toLowerCase();
    if (!value) return whole;
    if (name === 'style') {
      const css = value.replaceAll('&quot;', '"');
      const embedded = await urls.embedInStyles(css, owner);
      // Unchanged styles return the original text, since encoding again could rewrite quotes in a
      // single-quoted attribute. Changed ones need it, or a quote in the CSS could end the
      // attribute early.
      return embedded === css ? whole : before + embedded.replaceAll('"', '&quot;');
    }
    if (!MEDIA_ATTRIBUTES[tagName]?.includes(name)) return whole;
    if (name !== 'srcset') return before + (await urls.embed(value, owner));
    // The comma in a data URL separates nothing.
    if (value.includes('data:')) return whole;
    // Replaces the URLs alone: in "a.png 1x, b.png 2x" the commas and the descriptors 1x and 2x
    // stay.
    return (
      before +
      (await replaceEach(value, SRCSET_URL, async ([, space = '', reference = '']) => {
        return space + (await urls.embed(reference, owner));
      }))
    );
  });
}
