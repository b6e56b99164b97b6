/** A value that the user fills in: an environment variable, or a header of a remote server. */
export interface McpTemplateField {
  key: string;
  label?: string;
  placeholder: string;
  required?: boolean;
  secret?: boolean;
}

interface TemplateTexts {
  id: string;
  label: string;
  description: string;
  homepage: string;
  /** A prompt that makes use of the server. */
  example: string;
}

type Connection =
  | { transport: 'stdio'; command: string; args: string[]; envFields?: McpTemplateField[] }
  | { transport: 'http'; url: string; headerFields?: McpTemplateField[] };

/** A server that suits design work, for the user to start a new entry from. */
export type McpTemplate = TemplateTexts & { category: string } & Connection;

const withoutVersion = (name: string) => name.replace(/(?<=.)@[^/]*$/, '');

/** The package's page is its home, unless the template names a better one. */
const npx = (name: string, ...args: string[]) => ({
  homepage: `https://www.npmjs.com/package/${withoutVersion(name)}`,
  transport: 'stdio' as const,
  command: 'npx',
  args: ['-y', name, ...args],
});

/** No registry knows a package of this name, so nothing foreign runs until the user fills it in. */
const PACKAGE_TO_FILL_IN = '<package name>';

const uvx = (name: string) => ({
  homepage: `https://pypi.org/project/${withoutVersion(name)}/`,
  transport: 'stdio' as const,
  command: 'uvx',
  args: [name],
});

const key = (name: string, label: string, placeholder: string): McpTemplateField => ({
  key: name,
  label,
  placeholder,
  required: true,
  secret: true,
});

const optionalKey = (name: string, label: string, placeholder: string): McpTemplateField => ({
  key: name,
  label,
  placeholder,
  secret: true,
});

const BY_CATEGORY: Record<string, readonly (TemplateTexts & Connection)[]> = {
  'image-generation': [
    {
      id: 'higgsfield-openclaw',
      label: 'Higgsfield (OpenClaw)',
      description:
        'Hosted image and video generation across many models. Save the server, then press Connect: Vantrel signs you in through the browser and keeps the token, no terminal needed.',
      homepage: 'https://higgsfield.ai',
      example: 'Generate a cinematic hero image of a glass greenhouse at dusk, 16:9.',
      transport: 'http',
      url: 'https://mcp.higgsfield.ai/mcp',
      headerFields: [
        optionalKey(
          'Authorization',
          'Authorization (override)',
          'Bearer … (only to pin a token by hand)',
        ),
      ],
    },
    {
      id: 'pollinations',
      label: 'Pollinations',
      description:
        'Free or low-cost images, video, text and speech. Works without an account; a key only raises the rate limits.',
      ...npx('@pollinations_ai/mcp'),
      homepage: 'https://pollinations.ai',
      example: 'Generate three moodboard images for a quiet tea brand.',
      envFields: [optionalKey('POLLINATIONS_API_KEY', 'API key', 'Optional, for higher limits')],
    },
    {
      id: 'allyson',
      label: 'Allyson (animated SVG)',
      description:
        'Turns a still image into an animated SVG component. Good for logos and spot illustrations that other servers made. Needs an API key.',
      ...npx('allyson-mcp'),
      example: 'Animate assets/logo.png as an SVG that draws itself in one second.',
      envFields: [key('API_KEY', 'API key', 'Your Allyson API key')],
    },
    {
      id: 'bedrock-image',
      label: 'AWS Bedrock Image (Nova Canvas / SD 3.5)',
      description:
        'Text to image, colour-guided generation, editing and upscaling with the image models of your AWS account. Uses your AWS profile and region; needs uv.',
      ...uvx('bedrock-image-mcp-server@latest'),
      example: 'Generate a product backdrop that keeps to #0F766E and #FDE68A.',
      envFields: [
        { key: 'AWS_PROFILE', label: 'AWS profile', placeholder: 'default' },
        { key: 'AWS_REGION', label: 'AWS region', placeholder: 'us-east-1' },
        { key: 'FASTMCP_LOG_LEVEL', label: 'Log level', placeholder: 'ERROR' },
      ],
    },
    {
      id: 'prompt-to-asset',
      label: 'Prompt-to-Asset (icons / favicons / OG / logos)',
      description:
        'App icons, favicons, share images, logos and the icon bundles of each platform from one brief. Tries free providers first.',
      ...npx('prompt-to-asset'),
      example: 'Make a favicon set and an app icon for a recipe app called Simmer.',
    },
    {
      id: 'nanobanana',
      label: 'Nano Banana (AceDataCloud)',
      description:
        'Hosted image generation and editing, virtual try-on and product placement. Needs a platform token.',
      homepage: 'https://platform.acedata.cloud',
      example: 'Place the bottle from assets/bottle.png on a marble counter in morning light.',
      transport: 'http',
      url: 'https://nanobanana.mcp.acedata.cloud/mcp',
      headerFields: [key('Authorization', 'Authorization', 'Bearer <platform token>')],
    },
    {
      id: 'seedream',
      label: 'Seedream (AceDataCloud)',
      description:
        'Hosted text-to-image and image-to-image generation that is strong with Chinese prompts. Needs a platform token.',
      homepage: 'https://platform.acedata.cloud',
      example: '生成一张水墨风格的茶叶包装插画。',
      transport: 'http',
      url: 'https://seedream.mcp.acedata.cloud/mcp',
      headerFields: [key('Authorization', 'Authorization', 'Bearer <platform token>')],
    },
    {
      id: 'fal-ai',
      label: 'fal.ai (600+ models)',
      description:
        'One gateway to a large catalogue of image, video and audio models, with editing tools. Needs an API key and uv.',
      ...uvx('fal-mcp-server'),
      args: ['--from', 'fal-mcp-server', 'fal-mcp'],
      homepage: 'https://fal.ai',
      example: 'Generate a five-second loop of drifting fog for the page header.',
      envFields: [key('FAL_KEY', 'API key', 'key-id:key-secret')],
    },
  ],
  'image-editing': [
    {
      id: 'imagician',
      label: 'Imagician (image post-processing)',
      description:
        'Resizes, crops, rotates, converts and compresses local images by absolute path, without network. Find its package through the home page link and, after saving, put its name in place of <package name> in the arguments.',
      ...npx(PACKAGE_TO_FILL_IN),
      homepage: 'https://www.npmjs.com/search?q=imagician',
      example: 'Convert every PNG in assets to WebP, 1600 pixels wide at most.',
    },
    {
      id: 'imagesorcery',
      label: 'ImageSorcery (CV-based editing)',
      description:
        'Computer vision on your own machine: finds objects, makes masks, reads text, crops. Works offline; needs uv.',
      ...uvx('imagesorcery-mcp'),
      example: 'Crop assets/team.jpg to one square portrait for each person.',
    },
    {
      id: 'photopea',
      label: 'Photopea (layered editor)',
      description:
        'Drives a layered image editor in the browser. A browser tab opens on first use. For work that needs layers, masks and blend modes.',
      ...npx('photopea-mcp-server'),
      example: 'Put the headline on its own layer over hero.jpg and export both as PSD.',
    },
    {
      id: 'topaz-labs',
      label: 'Topaz Labs (AI upscale / denoise / sharpen)',
      description:
        'Upscales, denoises and recovers detail in images that came out too small or too soft. Needs an API key.',
      ...npx('@topazlabs/mcp'),
      homepage: 'https://www.topazlabs.com',
      example: 'Upscale assets/hero.png four times and keep the grain.',
      envFields: [key('TOPAZ_API_KEY', 'API key', 'Your Topaz Labs API key')],
    },
    {
      id: 'transloadit',
      label: 'Transloadit (media pipelines)',
      description:
        'Hosted media pipelines: smart crops, watermarks, text recognition, transcoding. Needs an account.',
      ...npx('@transloadit/mcp-server', 'stdio'),
      homepage: 'https://transloadit.com',
      example: 'Make square, portrait and wide crops of each photo around its faces.',
      envFields: [
        key('TRANSLOADIT_KEY', 'Auth key', 'Your auth key'),
        key('TRANSLOADIT_SECRET', 'Auth secret', 'Your auth secret'),
      ],
    },
  ],
  'web-capture': [
    {
      id: 'screenshot-website-fast',
      label: 'Screenshot Website (fast)',
      description:
        'Screenshots of a URL, the full page or one viewport, in tiles that vision models read well. No key.',
      ...npx('@just-every/mcp-screenshot-website-fast'),
      example: 'Capture https://example.com and describe its type scale.',
    },
    {
      id: 'screenshotone',
      label: 'ScreenshotOne (managed)',
      description:
        'Hosted screenshots with device emulation and ad blocking, for pages that a local browser struggles with. Needs an API key.',
      ...npx('@screenshotone/mcp'),
      homepage: 'https://screenshotone.com',
      example: 'Capture https://example.com as an iPhone sees it, without cookie banners.',
      envFields: [key('SCREENSHOTONE_API_KEY', 'Access key', 'Your access key')],
    },
    {
      id: 'pagecast',
      label: 'Pagecast (browser → demo GIF / MP4)',
      description:
        'Records the agent as it drives a browser, as a demo GIF or video. Needs ffmpeg and downloads a browser on first run. Find its package through the home page link and, after saving, put its name in place of <package name> in the arguments.',
      ...npx(PACKAGE_TO_FILL_IN),
      homepage: 'https://www.npmjs.com/search?q=pagecast',
      example: 'Record a ten-second GIF of the checkout prototype from cart to receipt.',
    },
  ],
  'design-systems': [
    {
      id: 'figma-context',
      label: 'Figma Context (read designs → code)',
      description:
        'Reads Figma files and frames as simplified layout, type and component data, ready to be turned into code. Needs a personal access token.',
      ...npx('figma-developer-mcp', '--stdio'),
      example: 'Build the frame at this Figma link as a responsive page.',
      envFields: [key('FIGMA_API_KEY', 'Personal access token', 'figd_…')],
    },
    {
      id: 'design-token-bridge',
      label: 'Design Token Bridge',
      description:
        'Converts design tokens between formats and makes native themes of them. Also checks contrast.',
      ...npx('design-token-bridge-mcp'),
      example: 'Turn tokens.css into a Tailwind theme and a SwiftUI theme.',
    },
    {
      id: 'design-system-extractor',
      label: 'Design System Extractor (Storybook)',
      description:
        'Reads components, variants, styles and tokens from a Storybook that is running, so that new pages use what exists.',
      ...npx('mcp-design-system-extractor@latest'),
      example: 'List the button variants in our Storybook and use them in this form.',
      envFields: [
        { key: 'STORYBOOK_URL', label: 'Storybook URL', placeholder: 'http://localhost:6006' },
        {
          key: 'NODE_TLS_REJECT_UNAUTHORIZED',
          label: 'Certificate check (only for a Storybook with a self-signed certificate)',
          placeholder: '0',
        },
      ],
    },
    {
      id: 'figma-use',
      label: 'figma-use (write designs from chat)',
      description:
        'Writes frames, text, components and layouts into Figma, through a local server that you run beside the Figma desktop app. No key.',
      homepage: 'https://www.npmjs.com/package/figma-use',
      example: 'Draw the pricing section of this page as an auto-layout frame in Figma.',
      transport: 'http',
      url: 'http://localhost:38451/mcp',
    },
    {
      id: 'aesthetics-wiki',
      label: 'Aesthetics Wiki (moodboard / inspiration)',
      description:
        'Searches a wiki of visual styles, from Frutiger Aero to Dark Academia, for moodboards and directions. Read-only; needs uv.',
      ...uvx('aesthetics-wiki-mcp'),
      example: 'Find three aesthetics that suit a vinyl record shop, with their palettes.',
    },
  ],
  'ui-components': [
    {
      id: '21st-dev-magic',
      label: '21st.dev Magic (UI components)',
      description:
        'Makes UI components from prompts. After saving, put your API key in place of the placeholder in the arguments.',
      ...npx('@21st-dev/magic@latest', 'API_KEY=<your API key>'),
      homepage: 'https://21st.dev',
      example: 'Create a pricing table with a monthly and yearly switch.',
    },
    {
      id: 'shadcn-ui',
      label: 'shadcn/ui',
      description:
        'Source, demos and blocks of the shadcn/ui components. Add --github-api-key and a GitHub token to the arguments to raise the rate limit.',
      ...npx('@jpisnice/shadcn-ui-mcp-server'),
      example: 'Build the settings page with the shadcn/ui sidebar block.',
    },
    {
      id: 'flyonui',
      label: 'FlyonUI (blocks & landing pages)',
      description: 'UI blocks and landing-page templates for Tailwind CSS. No account.',
      ...npx('flyonui-mcp'),
      homepage: 'https://flyonui.com',
      example: 'Put a landing page together from a hero, a feature and a pricing block.',
    },
  ],
  'data-viz': [
    {
      id: 'antv-chart',
      label: 'AntV Chart',
      description: 'Charts of many kinds, from bars to maps and word clouds, as images.',
      ...npx('@antv/mcp-server-chart'),
      example: 'Chart the quarterly revenue in data.csv as stacked bars.',
    },
    {
      id: 'mermaid',
      label: 'Mermaid diagrams',
      description: 'Renders Mermaid diagrams to PNG or SVG, ready for a deck or a page.',
      ...npx('mcp-mermaid'),
      example: 'Draw the sign-up flow as a Mermaid diagram and save it as SVG.',
    },
    {
      id: 'mcp-dashboards',
      label: 'MCP Dashboards (45+ chart types)',
      description: 'Interactive charts and KPI dashboards as HTML, with exports.',
      ...npx('mcp-dashboards', '--stdio'),
      example: 'Make a dashboard of sign-ups, churn and revenue from metrics.json.',
    },
    {
      id: 'excalidraw-architect',
      label: 'Excalidraw Architect (hand-drawn diagrams)',
      description:
        'Architecture diagrams that look drawn by hand, laid out for you and exported to SVG or PNG. Needs uv.',
      ...uvx('excalidraw-architect-mcp'),
      example: 'Sketch our web app, API, queue and database for the pitch deck.',
    },
  ],
  publishing: [
    {
      id: 'edgeone-pages',
      label: 'EdgeOne Pages (publish HTML)',
      description:
        'Publishes HTML to a public URL. Single pages need no account; a token allows whole folders, a project name updates an existing site.',
      ...npx('edgeone-pages-mcp@latest'),
      example: 'Publish index.html and give me the link.',
      envFields: [
        optionalKey('EDGEONE_PAGES_API_TOKEN', 'API token', 'Optional, for folders'),
        {
          key: 'EDGEONE_PAGES_PROJECT_NAME',
          label: 'Project name',
          placeholder: 'Optional, to update an existing project',
        },
      ],
    },
    {
      id: 'pagedrop',
      label: 'PageDrop (instant HTML hosting)',
      description:
        'Puts HTML, Markdown, a PDF or a ZIP archive at a permanent public URL. No account.',
      ...npx('pagedrop-mcp'),
      example: 'Host this prototype so that I can send it to the client.',
    },
    {
      id: 'pdfspark',
      label: 'PDFSpark (HTML / URL → PDF)',
      description: 'Converts HTML or a URL to PDF, with page options. No account.',
      ...npx('pdfspark-api'),
      example: 'Save report.html as an A4 PDF with page numbers.',
    },
    {
      id: 'ogforge',
      label: 'OGForge (Open Graph image generator)',
      description: 'Share cards with themes and icons. No account.',
      ...npx('ogforge-api'),
      example: 'Make the share image for this article in the dark theme.',
    },
    {
      id: 'qrmint',
      label: 'QRMint (styled QR codes)',
      description: 'QR codes in your colours and shapes. No account.',
      ...npx('qr-mcp'),
      example: 'Make a QR code to our menu in the brand green with rounded dots.',
    },
    {
      id: 'slideshot',
      label: 'Slideshot (HTML → PDF / PNG / WebP / PPTX)',
      description: 'Renders an HTML slide carousel to PDF, PNG, WebP or PowerPoint.',
      ...npx('slideshot-mcp'),
      example: 'Export the carousel in slides.html as PNGs for social media.',
    },
    {
      id: 'deckrun',
      label: 'Deckrun (Markdown → PDF / video / audio)',
      description:
        'Turns Markdown decks into branded PDFs, without key or account. Video and audio need the paid tier, whose token goes into the header.',
      homepage: 'https://agenticdecks.com',
      example: 'Turn deck.md into a PDF with our logo on every slide.',
      transport: 'http',
      url: 'https://deckrun-mcp-free.agenticdecks.net/mcp/',
      headerFields: [
        optionalKey('Authorization', 'Authorization', 'Bearer <paid tier token> (optional)'),
      ],
    },
  ],
  utilities: [
    {
      id: 'filesystem',
      label: 'Filesystem',
      description:
        'Reads, writes and lists files inside one folder. After saving, put that folder in place of the placeholder in the arguments.',
      ...npx('@modelcontextprotocol/server-filesystem', '/path/to/allowed/folder'),
      example: 'Use the photos in my brand folder for the gallery page.',
    },
    {
      id: 'github',
      label: 'GitHub',
      description: 'Repositories, issues and pull requests. Needs a personal access token.',
      ...npx('@modelcontextprotocol/server-github'),
      example: 'Read the README of our repository and write its landing page.',
      envFields: [
        {
          key: 'GITHUB_PERSONAL_ACCESS_TOKEN',
          placeholder: 'ghp_…',
          required: true,
          secret: true,
        },
      ],
    },
    {
      id: 'fetch',
      label: 'Fetch (HTTP)',
      description: 'Fetches a URL and converts its HTML to Markdown. Read-only; needs uv.',
      ...uvx('mcp-server-fetch'),
      example: 'Read https://example.com/about and reuse its facts in the new page.',
    },
    {
      id: 'a11y',
      label: 'A11y (Web accessibility / WCAG)',
      description: 'Tests a URL or HTML against the WCAG levels and tells what fails.',
      ...npx('a11y-mcp-server'),
      example: 'Check index.html against WCAG AA and fix what fails.',
    },
  ],
};

export const MCP_TEMPLATES: readonly McpTemplate[] = Object.entries(BY_CATEGORY).flatMap(
  ([category, templates]) => templates.map((template) => ({ ...template, category })),
);
