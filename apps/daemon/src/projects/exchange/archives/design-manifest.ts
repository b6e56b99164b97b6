/*
 * Combines file lists derived from the names with fixed guidance and the shared viewport table,
 * and returns the whole as JSON text. The screens are settled first, because their number decides
 * both the role of the entry file in the policy and the role that each page gets in
 * describeScreen. Where an export has no separate stylesheets or scripts, the entry file is named
 * as their source instead. Roles are guesses from paths, as no page is opened.
 */
import { projectFileMap, VIEWPORTS } from './file-map.ts';

/**
 * Goes into the manifest unchanged whatever the export holds, as do the three lists below. A rule
 * that applies to some exports alone therefore has to state its own condition.
 */
const SCREEN_FILE_RULES = [
  'Deliver and implement every distinct user-facing screen or surface as its own file or route.',
  'Keep a landing page in landing.html; do not merge it into the product app screen.',
  'When there are several HTML screens, treat index.html as a launcher or overview only, never as the combined final UI.',
  'Keep product app screens, landing pages, platform screens and OS widget surfaces separate in production code.',
];

const APP_MODULES = [
  'Identify the domain-specific in-app modules of the exported UI instead of reducing them to generic cards.',
  'Give each major module its purpose, its default, loading, empty, error and success states, and its responsive behavior.',
  'Keep app modules apart from OS home-screen widgets in the component model.',
];

const OS_WIDGETS = [
  'Turn home-screen, lock-screen, Live Activity, tablet glance or Android widget surfaces of the export into platform quick-access surfaces outside the app UI.',
  'When the export has no such surfaces, do not invent any unless the product requirements ask for them.',
];

const IMPLEMENTATION_CHECKLIST = [
  'Open the entry file first and map its screens, modules, tokens and interactions.',
  'Extract the design tokens before writing framework components.',
  'Implement the app-specific modules with real states, not as generic card grids.',
  'Keep or rebuild the script interactions behind every meaningful action.',
  'Check screenshots at desktop, tablet and mobile sizes for horizontal overflow.',
  'Keep landing pages, in-app modules and OS widgets as separate surfaces.',
];

/** A map of the export for coding tools, made from the names of its files alone. */
export function buildDesignManifest(names: readonly string[], label: string): string {
  const map = projectFileMap(names);
  const { entryFile, screenHtmlFiles, cssFiles, jsFiles } = map;
  // Device frames are left out here, although sourceFiles.html still lists them. If frames are the
  // only pages, the entry file is one of them and becomes the single screen, so this list is never
  // empty.
  const screens = orEntry(screenHtmlFiles, entryFile);
  // An index page launches something only if there are other screens. With index.html and
  // about.html the entry is a launcher; index.html alone is the primary screen.
  const hasLauncher = screens.length > 1 && isIndexPage(entryFile);
  const manifest = {
    schema: 'vantrel.design-manifest.v1',
    title: label || 'Vantrel project',
    entryFile,
    sourceFiles: {
      all: map.files,
      html: map.htmlFiles,
      css: cssFiles,
      scriptsAndComponents: jsFiles,
      assets: map.assetFiles,
    },
    screens: screens.map((file) => describeScreen(file, screens.length)),
    screenFilePolicy: {
      mode: 'screen-file-first',
      entryFileRole: hasLauncher ? 'launcher-overview' : 'primary-screen',
      rules: SCREEN_FILE_RULES,
    },
    appModules: APP_MODULES,
    osWidgets: OS_WIDGETS,
    landingPage: {
      detection:
        'Look through the file and screen names for a marketing or landing surface and keep it apart from the product screens.',
      requiredSections: [
        'hero',
        'value props',
        'product proof/screenshots',
        'feature proof',
        'CTA',
      ],
    },
    tokens: {
      source: orEntry(cssFiles, entryFile),
      required: [
        'background',
        'surface',
        'foreground',
        'muted text',
        'border',
        'accent',
        'radius',
        'shadow',
        'spacing',
        'type scale',
        'motion',
      ],
      note: 'Extract and freeze the tokens before implementing in a framework, so that coding tools do not substitute default theme colors or typography.',
    },
    interactions: {
      source: orEntry(jsFiles, entryFile),
      requiredStates: [
        'default',
        'hover',
        'focus',
        'active',
        'disabled',
        'loading',
        'empty',
        'error',
        'success',
      ],
      requiredBehaviors: [
        'forms/validation where present',
        'tabs/filters where present',
        'dialogs/sheets/drawers where present',
        'copy/generate/share actions where present',
        'player or quick controls where present',
      ],
      note: 'For a static design export, derive the missing behavior from the visible controls and write it down before coding.',
    },
    responsiveViewports: VIEWPORTS.map(({ name, width, height, category }) => ({
      name,
      width,
      height,
      category,
      mustAvoidHorizontalScroll: true,
    })),
    implementationChecklist: IMPLEMENTATION_CHECKLIST,
  };
  // Keys appear in the order in which the object above is written, indented by two spaces.
  return JSON.stringify(manifest, null, 2);
}

/**
 * Keeps a source list from being empty. For an export of index.html alone, the screens, the token
 * source and the interaction source all become that one file. A non-empty list is returned as it
 * is, not copied.
 */
function orEntry(files: string[], entryFile: string): string[] {
  return files.length > 0 ? files : [entryFile];
}

/**
 * Compares the whole last part of the path: app/index.htm matches, my-index.html does not.
 */
function isIndexPage(name: string): boolean {
  return /(?:^|\/)index\.html?$/i.test(name);
}

/**
 * Needs the number of all screens besides the file, because an index page changes its role once it
 * has company. The launcher gets a note of its own, and the remaining roles share the other one.
 */
function describeScreen(file: string, screenCount: number) {
  const role = screenRole(file, screenCount);
  const implementationNote =
    role === 'launcher-overview'
      ? 'Use this file only as the navigation or overview entry, and implement each linked screen file as its own route or surface.'
      : 'Keep the visual hierarchy, the responsive behavior and the interactive states of this screen.';
  return { file, role, implementationNote };
}

/**
 * The first matching rule wins, and the words are looked for anywhere in the path, folders
 * included. So landing/app.html is a landing page although it also contains "app".
 */
function screenRole(file: string, screenCount: number): string {
  // A single index page falls through to the rules below: index.html ends as a plain screen,
  // app/index.html as a product screen.
  if (isIndexPage(file) && screenCount > 1) return 'launcher-overview';
  if (/landing|marketing/i.test(file)) return 'landing-page';
  if (/widget|live-activity|lock-screen|home-screen/i.test(file)) return 'os-widget-surface';
  // Has to come after the widget rule, because "screen" would otherwise claim lock-screen.html and
  // home-screen.html.
  if (/app|dashboard|workspace|generator|translator|editor|screen/i.test(file)) {
    return 'product-screen';
  }
  return 'screen';
}
