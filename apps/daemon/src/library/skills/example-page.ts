/*
 * Finds or assembles the HTML page that shows an example of a skill. An id is first tried as a
 * gallery card, a parent skill plus a page key, and then as a skill of its own. Whichever page is
 * found has its asset addresses pointed to the daemon's asset route before it is returned.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { unlessMissing } from '@vantrel/platform/files';
import { escapeHtml } from '@vantrel/platform/html';
import { findSkillById, splitDerivedSkillId } from './skill-ids.ts';
import type { SkillRecord } from './skill-record.ts';

export type ExamplePage = { html: string } | { missing: string };

const HTML_ENDING = /\.html$/i;
const SLIDES_MARKER = '<!-- SLIDES_HERE -->';
/**
 * The space before `src` or `href` keeps `data-src` out. The fourth group is the sibling:
 * `../other/assets/x.png` gives `other` and the file `x.png`. An address with a query or a
 * fragment does not match, since the quote must follow the file name directly.
 */
const ASSET_ADDRESS =
  /(\s(?:src|href)\s*=\s*)(['"])((?:\.\.\/([^/'"#?]+)\/)?(?:\.\/)?assets\/([^'"#?]+))(\2)/gi;

/** The page that shows what a skill makes: one it brings, else one put together from its template. */
export async function findExamplePage(
  skills: readonly SkillRecord[],
  id: string,
): Promise<ExamplePage> {
  const card = splitDerivedSkillId(id);
  const parent = card && findSkillById(skills, card.parentId);
  // Once the parent exists, a missing page is final. If there is no parent, the id may still be a
  // skill name with a colon in it.
  if (parent) {
    const html = await readGalleryPage(parent.dir, card.childKey);
    return html === undefined
      ? { missing: 'derived example not found' }
      : { html: rewriteSkillAssetUrls(html, parent.id) };
  }
  const skill = findSkillById(skills, id);
  if (!skill) return { missing: 'skill not found' };
  // `??` moves on only when there is no page, so an empty `example.html` still wins over the
  // template.
  const html =
    (await readPage(join(skill.dir, 'example.html'))) ??
    (await readTemplatePage(skill)) ??
    (await readPage(join(skill.dir, 'assets', 'index.html'))) ??
    (await readFirstGalleryPage(skill.dir));
  return html === undefined
    ? {
        missing:
          'no example.html, assets/template.html, assets/index.html, or examples/*.html for this skill',
      }
    : { html: rewriteSkillAssetUrls(html, skill.id) };
}

const readPage = (path: string) => unlessMissing(readFile(path, 'utf8'));

async function readTemplatePage({ dir, name }: SkillRecord): Promise<string | undefined> {
  const template = await readPage(join(dir, 'assets', 'template.html'));
  if (template === undefined) return undefined;
  // Slides that can't be read leave the bare template, which is worth showing too.
  const slides = await readPage(join(dir, 'assets', 'example-slides.html')).catch(() => undefined);
  return slides === undefined ? template : assembleExample(template, slides, name);
}

/**
 * Without an examples folder the list is empty. Sorting makes the first page the same on every
 * system.
 */
const galleryNames = async (dir: string) =>
  (await readdir(join(dir, 'examples')).catch(() => []))
    .filter((name) => !name.startsWith('.') && HTML_ENDING.test(name))
    .sort();

/** The ending may be written in any letter case, as for the card that leads here. */
async function readGalleryPage(dir: string, key: string): Promise<string | undefined> {
  // The path is built from a name in the folder, never from the key itself. With both `One.html`
  // and `One.HTML` present, the key `One` takes the first.
  const names = await galleryNames(dir);
  const name =
    names.find((candidate) => candidate === `${key}.html`) ??
    names.find((candidate) => candidate.replace(HTML_ENDING, '') === key);
  return name && readPage(join(dir, 'examples', name));
}

async function readFirstGalleryPage(dir: string): Promise<string | undefined> {
  for (const name of await galleryNames(dir)) {
    // An unreadable page is passed over so that the next one gets its chance.
    const html = await readPage(join(dir, 'examples', name)).catch(() => undefined);
    if (html !== undefined) return html;
  }
  return undefined;
}

export function assembleExample(template: string, slides: string, title: string): string {
  // The replacements are functions because a string would have its `$&` or `$1` expanded. Only the
  // first marker and the first title are replaced, and a title that spans lines stays, as the dot
  // does not match line breaks.
  return template
    .replace(SLIDES_MARKER, () => slides)
    .replace(
      /<title>(?:(?!<title>).)*?<\/title>/,
      () => `<title>${escapeHtml(title)} | Vantrel Example</title>`,
    );
}

/** Points a page's own assets to the address that serves them; a sibling skill's likewise. */
export function rewriteSkillAssetUrls(html: string, skillId: string): string {
  return html.replace(
    ASSET_ADDRESS,
    (
      _match,
      attribute: string,
      quote: string,
      _address: string,
      sibling: string | undefined,
      file: string,
    ) =>
      `${attribute}${quote}/api/skills/${encodeURIComponent(sibling ?? skillId)}/assets/${file}${quote}`,
  );
}
