import { attributeOf, hasBooleanAttribute } from './page-tags.ts';

const STYLE_PRESERVED_LINK_ATTRS = ['media', 'title', 'nonce'] as const;
const STYLE_PRESERVED_BOOLEAN_ATTRS = ['disabled'] as const;
const INLINE_ASSET_ATTRIBUTE = 'data-vx-inline-asset';
/** The beginning of an import, then the path. */
export const RELATIVE_IMPORT = /(\b(?:from|import)\s*(?:\(\s*)?["'])(\.{1,2}\/[^"'\n]+)/g;

/** The style element that stands for a `<link>` tag. */
export function buildInlineStyleBlock(tag: string, href: string, css: string): string {
  const attributes = [`${INLINE_ASSET_ATTRIBUTE}="${escapeAttribute(href)}"`];
  for (const name of STYLE_PRESERVED_LINK_ATTRS) {
    const value = attributeOf(tag, name)?.value;
    if (value !== undefined) attributes.push(`${name}="${escapeAttribute(value)}"`);
  }
  attributes.push(
    ...STYLE_PRESERVED_BOOLEAN_ATTRS.filter((name) => hasBooleanAttribute(tag, name)),
  );
  // Browsers ignore `disabled` on a style element and know no alternate ones.
  const isOff =
    hasBooleanAttribute(tag, 'disabled') ||
    /\balternate\b/i.test(attributeOf(tag, 'rel')?.value ?? '');
  const rules = isOff ? `@media not all {\n${css}\n}` : css;
  return `<style ${attributes.join(' ')}>\n${rules.replace(/<(?=\/style)/gi, '<\\')}\n</style>`;
}

/** What the link that a style element stands for referred to. */
export function inlinedReferenceOf(styleTag: string): string | undefined {
  const value = attributeOf(styleTag, INLINE_ASSET_ATTRIBUTE)?.value;
  return value && unescapeAttribute(value);
}

/**
 * The script element that stands for one with a `src`; `tag` is its start tag. None for a module
 * that imports others by paths relative to its own.
 */
export function buildInlineScriptBlock(tag: string, code: string): string | undefined {
  const src = attributeOf(tag, 'src');
  if (!src || (isModule(tag) && code.search(RELATIVE_IMPORT) >= 0)) return undefined;
  const before = tag.slice(0, src.start).trimEnd();
  const after = tag.slice(src.end);
  if (runsAfterLoading(tag) || hidesEndTag(code)) {
    const bytes = Buffer.from(code).toString('base64');
    return `${before} src="data:text/javascript;charset=utf-8;base64,${bytes}"${after}</script>`;
  }
  return `${before}${after}\n${code.replace(/<(?=\/script)/gi, '<\\')}\n</script>`;
}

export function isModule(scriptTag: string): boolean {
  return attributeOf(scriptTag, 'type')?.value.trim().toLowerCase() === 'module';
}

/** Browsers heed `defer` and `async` on a classic script only when it has a `src`. */
function runsAfterLoading(tag: string): boolean {
  const type = attributeOf(tag, 'type')?.value.trim() ?? '';
  const isClassic = /^(?:(?:text|application)\/(?:javascript|ecmascript))?$/i.test(type);
  return isClassic && (hasBooleanAttribute(tag, 'defer') || hasBooleanAttribute(tag, 'async'));
}

/** Past "<!--" and "<script", browsers take the next end tag for a part of the script. */
function hidesEndTag(code: string): boolean {
  const comment = code.indexOf('<!--');
  return comment >= 0 && /<script/i.test(code.slice(comment));
}

const ESCAPES = [
  ['&', '&amp;'],
  ['"', '&quot;'],
  ['<', '&lt;'],
  ['>', '&gt;'],
] as const;

function escapeAttribute(value: string): string {
  return ESCAPES.reduce((text, [plain, escaped]) => text.replaceAll(plain, escaped), value);
}

function unescapeAttribute(value: string): string {
  return ESCAPES.reduceRight((text, [plain, escaped]) => text.replaceAll(escaped, plain), value);
}
