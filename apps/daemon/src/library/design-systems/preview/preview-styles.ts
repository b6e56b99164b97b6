import { SANS_STACK } from '../fonts.ts';

/** `onAccent` is the colour of letters on the accent. */
export const previewCss = (onAccent: string): string => `
*, *::before, *::after { box-sizing: border-box; }
/* Stands in when a font list of the design system is not one that browsers accept. */
html { font-family: ${SANS_STACK}; -webkit-text-size-adjust: 100%; }
body { margin: 0; background: var(--bg); color: var(--fg); font-family: var(--body); font-size: 16px; line-height: 1.55; overflow-wrap: break-word; }
main { max-width: 960px; margin: 0 auto; padding: clamp(32px, 7vw, 72px) clamp(20px, 4vw, 32px) 96px; }
h1, h2, h3, h4, p { margin: 0; }
a { color: var(--accent); text-underline-offset: 0.18em; }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 3px; }

.badge { display: inline-block; max-width: 100%; padding: 5px 12px; border: 1px solid var(--border); border-radius: 999px; background: var(--surface); color: var(--muted); font-family: var(--mono); font-size: 11px; letter-spacing: 0.06em; text-transform: uppercase; }
.title { margin-top: 22px; font-family: var(--display); font-size: clamp(40px, 8vw, 72px); line-height: 1.05; letter-spacing: -0.02em; text-wrap: balance; }
.lede { margin-top: 18px; max-width: 60ch; color: var(--muted); font-size: 18px; text-wrap: pretty; }
.section { margin-top: clamp(48px, 8vw, 72px); }
.section-title { margin-bottom: 20px; font-family: var(--display); font-size: 24px; line-height: 1.2; letter-spacing: -0.01em; }

.palette { display: grid; grid-template-columns: repeat(auto-fill, minmax(160px, 1fr)); gap: 16px; }
@media (max-width: 400px) { .palette { gap: 10px; } }
.swatch { overflow: hidden; border: 1px solid var(--border); border-radius: 10px; background: var(--surface); }
.chip { height: 96px; border-bottom: 1px solid var(--border); }
.swatch-name { padding: 10px 12px 0; font-size: 14px; font-weight: 600; line-height: 1.35; }
.swatch-value { padding: 2px 12px 11px; color: var(--muted); font-family: var(--mono); font-size: 12px; }

.specimen { display: grid; grid-template-columns: 88px minmax(0, 1fr); gap: 24px; align-items: baseline; padding: 22px 0; border-top: 1px solid var(--border); }
.specimen:last-child { border-bottom: 1px solid var(--border); }
.specimen-label { color: var(--muted); font-family: var(--mono); font-size: 11px; letter-spacing: 0.06em; text-transform: uppercase; }
.display { font-family: var(--display); font-size: 40px; line-height: 1.12; letter-spacing: -0.015em; text-wrap: balance; }
.body { max-width: 62ch; font-size: 16px; }
.mono { color: var(--muted); font-family: var(--mono); font-size: 14px; }
@media (max-width: 480px) { .specimen { gap: 12px; } .display { font-size: clamp(28px, 8.4vw, 40px); } }

.cards { display: grid; grid-template-columns: 1fr 1fr; gap: 16px; }
@media (max-width: 640px) { .cards { grid-template-columns: 1fr; } }
.card { padding: 24px; border: 1px solid var(--border); border-radius: 12px; background: var(--surface); }
.eyebrow { color: var(--accent); font-family: var(--mono); font-size: 11px; letter-spacing: 0.06em; text-transform: uppercase; }
.card h3 { margin-top: 10px; font-family: var(--display); font-size: 20px; line-height: 1.25; }
.card p { margin-top: 8px; color: var(--muted); }
.buttons { display: flex; flex-wrap: wrap; gap: 10px; margin-top: 18px; }
.button { display: inline-flex; align-items: center; min-height: 44px; padding: 0 18px; border: 1px solid transparent; border-radius: 8px; background: transparent; font: 600 15px/1 var(--body); text-decoration: none; cursor: pointer; }
.button-primary { border-color: var(--accent); background: var(--accent); color: ${onAccent}; }
.button-primary:hover { filter: brightness(1.08); }
.button-secondary { border-color: var(--border); color: var(--fg); }
.button-secondary:hover { border-color: var(--fg); }
.button-link { padding: 0 8px; color: var(--accent); }
.button-link:hover { text-decoration: underline; }

.prose { margin-top: clamp(56px, 9vw, 88px); padding-top: clamp(36px, 6vw, 56px); border-top: 1px solid var(--border); }
.prose > * { max-width: 72ch; margin: 0 0 14px; }
.prose h1, .prose h2, .prose h3, .prose h4 { font-family: var(--display); line-height: 1.25; text-wrap: balance; }
.prose h1 { font-size: 28px; }
.prose h2 { margin-top: 44px; font-size: 20px; }
.prose h3 { margin-top: 28px; font-size: 16px; }
.prose h4 { margin-top: 20px; font-size: 15px; }
.prose ul, .prose ol { padding-left: 22px; }
.prose li { margin: 6px 0; }
.prose li::marker { color: var(--muted); }
.prose code { padding: 1px 5px; border: 1px solid var(--border); border-radius: 5px; background: var(--surface); font-family: var(--mono); font-size: 0.86em; overflow-wrap: anywhere; }
.prose pre { max-width: none; padding: 16px 18px; overflow-x: auto; border: 1px solid var(--border); border-radius: 10px; background: var(--surface); font-size: 14px; line-height: 1.5; }
.prose pre code { padding: 0; border: 0; background: none; font-size: inherit; overflow-wrap: normal; }
.prose blockquote { padding-left: 18px; border-left: 3px solid var(--accent); color: var(--muted); }
.prose blockquote p + p { margin-top: 6px; }
.prose hr { max-width: none; margin: 32px 0; border: 0; border-top: 1px solid var(--border); }
.prose img { max-width: 100%; height: auto; }
.prose .table-wrap { max-width: none; margin: 20px 0 24px; overflow-x: auto; border: 1px solid var(--border); border-radius: 10px; background: var(--surface); }
.prose table { width: 100%; border-collapse: collapse; font-size: 15px; }
.prose th, .prose td { padding: 10px 14px; border-bottom: 1px solid var(--border); text-align: left; vertical-align: top; overflow-wrap: normal; }
.prose tbody tr:last-child td { border-bottom: 0; }
.prose th { background: var(--bg); color: var(--muted); font-size: 11px; letter-spacing: 0.05em; text-transform: uppercase; white-space: nowrap; }
.prose [align='right'] { text-align: right; font-variant-numeric: tabular-nums; }
.prose [align='center'] { text-align: center; }
`;
