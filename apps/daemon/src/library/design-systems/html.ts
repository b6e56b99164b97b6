import { escapeHtml } from '@vantrel/platform/html';

export interface Page {
  title: string;
  /** Custom properties of the root element. */
  properties: Record<string, string>;
  css: string;
  /** HTML. */
  body: string;
}

/** A page that needs nothing but itself: no scripts, no fetched fonts or images. */
export function renderPage({ title, properties, css, body }: Page): string {
  const declarations = Object.entries(properties).map(([name, value]) => `  ${name}: ${value};`);
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8" />
<meta name="viewport" content="width=device-width, initial-scale=1" />
<title>${escapeHtml(title)}</title>
<style>
:root {
${declarations.join('\n')}
}
${css.trim()}
</style>
</head>
<body>
${body.trim()}
</body>
</html>
`;
}
