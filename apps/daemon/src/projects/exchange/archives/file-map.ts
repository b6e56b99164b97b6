/** The files of a design export by what they are; every list in the order of the first. */
export type ProjectFileMap = {
  files: string[];
  htmlFiles: string[];
  /** Without the device frames that only surround a screen. */
  screenHtmlFiles: string[];
  cssFiles: string[];
  jsFiles: string[];
  assetFiles: string[];
  entryFile: string;
};

/**
 * Matches whatever lies below a folder called frame, frames, device-frame or device-frames at any
 * depth, and pages called browser-chrome or device-frame. The name must begin a path part, so
 * iframes/a.html stays a screen.
 */
const FRAME_WRAPPER_FILE_RE =
  /(?:^|\/)(?:(?:device-)?frames?\/|(?:browser-chrome|device-frame)\.html?$)/i;

/**
 * Below a frame folder the extension is not looked at, so frames/a.png passes too; projectFileMap
 * asks about HTML names only.
 */
export function isFrameWrapperHtmlFile(name: string): boolean {
  return FRAME_WRAPPER_FILE_RE.test(name);
}

export function projectFileMap(names: readonly string[]): ProjectFileMap {
  // Sorts a copy, so the caller's list keeps its order. The filters below preserve this order,
  // which also decides which page is "first" for the entry.
  const files = names.toSorted(new Intl.Collator().compare);
  const htmlFiles = files.filter((name) => /\.html?$/i.test(name));
  const screenHtmlFiles = htmlFiles.filter((name) => !isFrameWrapperHtmlFile(name));
  const cssFiles = files.filter((name) => /\.css$/i.test(name));
  const jsFiles = files.filter((name) => /\.[cm]?[jt]sx?$/i.test(name));
  // Assets are what no pattern above has claimed, so .scss, .json and pictures land there. Each
  // name ends up in exactly one of the HTML, CSS, script and asset lists.
  const classed = new Set([...htmlFiles, ...cssFiles, ...jsFiles]);
  const assetFiles = files.filter((name) => !classed.has(name));
  const isIndex = (name: string) => /(?:^|\/)index\.html$/i.test(name);
  // An index page beats an earlier name: about.html and index.html give index.html. Frames are
  // considered only when no other page exists, then any file at all. With no names the result is
  // index.html, although no such file was listed.
  const entryFile =
    screenHtmlFiles.find(isIndex) ??
    screenHtmlFiles[0] ??
    htmlFiles.find(isIndex) ??
    htmlFiles[0] ??
    files[0] ??
    'index.html';
  return { files, htmlFiles, screenHtmlFiles, cssFiles, jsFiles, assetFiles, entryFile };
}

/** The sizes that a design is checked at. */
export const VIEWPORTS = [
  { name: 'mobile-compact', label: 'Mobile compact', width: 360, height: 800, category: 'mobile' },
  {
    name: 'mobile-standard',
    label: 'Mobile standard',
    width: 390,
    height: 844,
    category: 'mobile',
  },
  { name: 'mobile-large', label: 'Mobile large', width: 430, height: 932, category: 'mobile' },
  {
    name: 'foldable-small-tablet',
    label: 'Foldable / small tablet',
    width: 600,
    height: 960,
    category: 'foldable-tablet',
  },
  {
    name: 'tablet-portrait',
    label: 'Tablet portrait',
    width: 820,
    height: 1180,
    category: 'tablet',
  },
  {
    name: 'tablet-landscape',
    label: 'Tablet landscape',
    width: 1024,
    height: 768,
    category: 'tablet',
  },
  { name: 'laptop', label: 'Laptop', width: 1366, height: 768, category: 'desktop' },
  { name: 'desktop', label: 'Desktop', width: 1440, height: 900, category: 'desktop' },
  { name: 'wide', label: 'Wide desktop', width: 1920, height: 1080, category: 'wide' },
] as const;
