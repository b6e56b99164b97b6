/*
 * Holds the showcase's style sheet as one constant string, the same for any design system. Colours
 * and fonts are read through custom properties such as --bg, --accent and --display, which the
 * page sets for each design system, so a new theme needs no change here. The class names are a
 * contract with the markup written by the section and card helpers: renaming one on either side
 * silently drops its styling. Breakpoints sit beside the rules they alter and must follow them,
 * because at equal specificity the later rule wins.
 */
import { SANS_STACK } from '../fonts.ts';

/**
 * The sans stack is filled in once, when the module loads. It sits on html because an unusable
 * var(--body) makes the body inherit its font from there. --gradient is defined on body from both
 * accents, so elements further down inherit the finished gradient; changing --accent on one of
 * them would not alter it. Anchors stop 84px below the top, the 64px sticky bar plus 20px of air,
 * so both numbers belong together. The featured price card swaps --fg and --bg, which keeps it
 * legible in light and dark themes alike. A backtick or a dollar sign with a brace would be read
 * as TypeScript here.
 */
export const SHOWCASE_CSS = `
*, *::before, *::after { box-sizing: border-box; }
/* Stands in when a font list of the design system is not one that browsers accept. */
html { font-family: ${SANS_STACK}; -webkit-text-size-adjust: 100%; scroll-behavior: smooth; scroll-padding-top: 84px; }
body { margin: 0; background: var(--bg); color: var(--fg); font-family: var(--body); font-size: 16px; line-height: 1.6; font-variant-emoji: text; overflow-wrap: break-word; --gradient: linear-gradient(135deg, var(--accent), var(--accent-2)); }
h1, h2, h3, h4, p, ul, figure, blockquote { margin: 0; }
ul { padding: 0; list-style: none; }
a { color: inherit; text-decoration: none; }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 3px; border-radius: 4px; }
.wrap { max-width: 1180px; margin: 0 auto; padding: 0 28px; }
.dot { flex: none; display: inline-block; width: 7px; height: 7px; border-radius: 50%; background: var(--accent); }

.button { display: inline-flex; align-items: center; justify-content: center; min-height: 46px; padding: 0 20px; border: 1px solid transparent; border-radius: 10px; font-size: 15px; font-weight: 600; line-height: 1.2; text-align: center; transition: background-color 0.16s, filter 0.16s; }
.button-primary { background: var(--accent); color: var(--accent-fg); }
.button-primary:hover { filter: brightness(1.08); }
.button-ghost { border-color: var(--border); }
.button-ghost:hover { background: var(--surface); }
.button-inverted { min-height: 40px; padding: 0 16px; background: var(--fg); color: var(--bg); font-size: 14px; white-space: nowrap; }

.brand { display: inline-flex; align-items: center; gap: 10px; min-width: 0; font-family: var(--display); font-size: 18px; font-weight: 700; line-height: 1.2; }
.brand-link { display: flex; min-width: 0; }
.mark { flex: none; width: 26px; height: 26px; border-radius: 8px; background: var(--gradient); }

/* A white veil over the page's own ground, so that the links can be read in dark themes too. */
.nav { position: sticky; top: 0; z-index: 10; height: 64px; border-bottom: 1px solid var(--border); background: linear-gradient(rgb(255 255 255 / 0.08), rgb(255 255 255 / 0.08)), color-mix(in srgb, var(--bg) 82%, transparent); -webkit-backdrop-filter: blur(14px); backdrop-filter: blur(14px); }
.nav .wrap { display: flex; align-items: center; gap: 28px; height: 100%; }
.nav-links { display: flex; gap: 22px; color: var(--muted); font-size: 14px; }
.nav a:not(.button):hover { color: var(--fg); }
.gap { flex: 1; }
.sign-in { font-size: 14px; white-space: nowrap; }
@media (max-width: 920px) { .nav-links { display: none; } }
@media (max-width: 480px) { .nav .wrap { gap: 14px; padding: 0 20px; } .sign-in { display: none; } }

.hero { padding: clamp(56px, 9vw, 112px) 0 clamp(56px, 8vw, 96px); }
.hero-pill { display: inline-flex; align-items: center; gap: 9px; max-width: 100%; padding: 6px 13px; border: 1px solid var(--border); border-radius: 999px; background: var(--surface); color: var(--muted); font-family: var(--mono); font-size: 11px; letter-spacing: 0.06em; text-transform: uppercase; }
.hero h1 { max-width: 18ch; margin-top: 26px; font-family: var(--display); font-size: clamp(44px, 7vw, 84px); font-weight: 700; line-height: 1.04; letter-spacing: -0.025em; text-wrap: balance; }
/* Behind letters the gradient ends outside the box: its far end need not be a colour to read on. */
.hero em { background: linear-gradient(120deg, var(--accent) 30%, var(--accent-2) 220%); -webkit-background-clip: text; background-clip: text; color: transparent; font-style: normal; }
.lede { max-width: 56ch; margin-top: 26px; color: var(--muted); font-size: 19px; text-wrap: pretty; }
.actions { display: flex; flex-wrap: wrap; gap: 12px; margin-top: 34px; }
.proof { display: flex; flex-wrap: wrap; gap: 18px 44px; margin-top: 48px; }
.proof b { display: block; font-size: 17px; line-height: 1.4; }
.proof span { color: var(--muted); font-size: 14px; }

.logos { padding: 30px 0 32px; border-top: 1px solid var(--border); border-bottom: 1px solid var(--border); }
.logos-label { color: var(--muted); font-size: 12px; letter-spacing: 0.06em; text-align: center; text-transform: uppercase; }
.logos-row { display: flex; flex-wrap: wrap; justify-content: center; gap: 12px 44px; margin-top: 16px; color: var(--muted); font-family: var(--display); font-size: 20px; font-weight: 600; }

.section { padding: clamp(64px, 9vw, 112px) 0 0; }
.section-head { max-width: 720px; margin-bottom: 40px; }
.eyebrow { color: var(--accent); font-family: var(--mono); font-size: 12px; letter-spacing: 0.06em; text-transform: uppercase; }
.section h2 { font-family: var(--display); font-size: clamp(32px, 4.4vw, 48px); font-weight: 700; line-height: 1.1; letter-spacing: -0.02em; text-wrap: balance; }
.section-head h2 { margin-top: 12px; }
.section-lede { max-width: 60ch; margin-top: 16px; color: var(--muted); font-size: 18px; text-wrap: pretty; }
.section h3 { font-family: var(--display); }

.features { display: grid; grid-template-columns: repeat(3, 1fr); gap: 16px; }
.feature { padding: 26px 24px 28px; border: 1px solid var(--border); border-radius: 14px; background: var(--surface); }
.icon { display: grid; place-items: center; width: 36px; height: 36px; border-radius: 10px; background: var(--gradient); color: var(--accent-fg); font-size: 17px; line-height: 1; }
.feature h3 { margin-top: 20px; font-size: 19px; line-height: 1.3; }
.feature p { margin-top: 8px; color: var(--muted); font-size: 15px; }
@media (max-width: 920px) { .features { grid-template-columns: repeat(2, 1fr); } }
@media (max-width: 600px) { .features { grid-template-columns: 1fr; } }

.frame { overflow: hidden; border: 1px solid var(--border); border-radius: 20px; background: var(--surface); box-shadow: 0 30px 60px -32px rgb(0 0 0 / 0.32); }
.frame-bar { display: flex; gap: 7px; padding: 13px 16px; border-bottom: 1px solid var(--border); }
.frame-bar i { width: 10px; height: 10px; border-radius: 50%; background: var(--border); }
.app { display: grid; grid-template-columns: 220px minmax(0, 1fr); min-height: 440px; background: var(--bg); }
.sidebar { display: flex; flex-direction: column; gap: 2px; padding: 20px 14px; border-right: 1px solid var(--border); background: var(--surface); font-size: 14px; }
.sidebar .brand { margin: 0 8px 16px; font-size: 16px; }
.sidebar a { display: flex; align-items: center; gap: 9px; padding: 7px 10px; border-radius: 8px; color: var(--muted); }
.sidebar a:hover { color: var(--fg); }
.sidebar .active { background: var(--bg); box-shadow: inset 0 0 0 1px var(--border); color: var(--fg); }
.sidebar-label { margin: 18px 10px 6px; color: var(--muted); font-family: var(--mono); font-size: 11px; letter-spacing: 0.05em; text-transform: uppercase; }
.main { padding: 24px; }
.main-head, .panel-head { display: flex; align-items: center; justify-content: space-between; gap: 12px; }
.main h3 { font-size: 22px; line-height: 1.3; }
.pill { flex: none; padding: 3px 9px; border: 1px solid var(--border); border-radius: 999px; background: var(--bg); color: var(--muted); font-size: 12px; line-height: 1.4; white-space: nowrap; }
.pill-up { border-color: color-mix(in srgb, var(--accent) 40%, var(--border)); color: var(--accent); }
.kpis { display: grid; grid-template-columns: repeat(4, minmax(0, 1fr)); gap: 12px; margin-top: 18px; }
.kpi, .panel { border: 1px solid var(--border); border-radius: 12px; background: var(--surface); }
.kpi { padding: 14px; }
.kpi-label { color: var(--muted); font-size: 13px; line-height: 1.35; }
.kpi-value { margin-top: 6px; font-family: var(--display); font-size: 24px; font-weight: 700; line-height: 1.2; font-variant-numeric: tabular-nums; }
.kpi-delta { margin-top: 4px; color: var(--accent); font-family: var(--mono); font-size: 12px; }
.panel { margin-top: 12px; padding: 16px; }
.panel h4 { font-size: 14px; font-weight: 600; line-height: 1.35; }
.panel-meta { color: var(--muted); font-family: var(--mono); font-size: 12px; }
.chart { display: block; margin-top: 12px; }
.lists { display: grid; grid-template-columns: 1.6fr 1fr; gap: 12px; }
.row { display: flex; align-items: center; gap: 12px; padding: 10px 0; border-top: 1px solid var(--border); font-size: 14px; line-height: 1.4; }
.panel-head + .row { margin-top: 12px; }
.row:last-child { padding-bottom: 0; }
.row-text { flex: 1; min-width: 0; }
.row-name { font-weight: 600; }
.row-meta { color: var(--muted); font-size: 13px; }
.row-value { font-variant-numeric: tabular-nums; }
@media (max-width: 1020px) { .lists { grid-template-columns: 1fr; gap: 0; } }
@media (max-width: 760px) {
  .app { grid-template-columns: 1fr; }
  .sidebar { display: none; }
  .main { padding: 16px; }
  .kpis { grid-template-columns: 1fr 1fr; }
}

.prices { display: grid; grid-template-columns: repeat(3, 1fr); gap: 16px; }
.price { display: flex; flex-direction: column; padding: 28px 26px; border: 1px solid var(--border); border-radius: 16px; background: var(--surface); }
.price h3 { font-size: 18px; line-height: 1.3; }
.amount { margin-top: 12px; font-family: var(--display); font-size: 42px; font-weight: 700; line-height: 1.15; letter-spacing: -0.02em; }
.amount small { display: inline-block; color: var(--muted); font-family: var(--body); font-size: 14px; font-weight: 400; letter-spacing: 0; }
.price ul { flex: 1; margin: 20px 0 26px; font-size: 15px; }
.price li { display: flex; gap: 10px; padding: 5px 0; }
.price li::before { content: '✓'; color: var(--accent); font-weight: 700; }
.price-featured { border-color: var(--fg); background: var(--fg); color: var(--bg); }
.price-featured small { color: inherit; opacity: 0.78; }
.price-featured li::before { color: var(--accent-2); }
.price .button-ghost:hover { background: var(--bg); }
@media (max-width: 920px) { .prices { grid-template-columns: 1fr; } }

.quotes, .faqs { display: grid; grid-template-columns: 1fr 1fr; gap: 16px; }
.quote { display: flex; flex-direction: column; justify-content: space-between; gap: 28px; padding: 30px 28px; border: 1px solid var(--border); border-radius: 16px; background: var(--surface); }
.quote blockquote { font-family: var(--display); font-size: 22px; line-height: 1.4; text-wrap: pretty; }
.quote figcaption { display: flex; align-items: center; gap: 12px; font-size: 14px; line-height: 1.4; }
.avatar { flex: none; width: 36px; height: 36px; border-radius: 50%; background: var(--gradient); }
.quote-role { display: block; color: var(--muted); }
.faqs { gap: 0 40px; }
.faq { padding: 22px 0 30px; border-top: 1px solid var(--border); }
.faq h3 { font-size: 18px; line-height: 1.35; }
.faq p { margin-top: 8px; color: var(--muted); }
@media (max-width: 760px) { .quotes, .faqs { grid-template-columns: 1fr; } }

.band { display: flex; align-items: center; justify-content: space-between; gap: 32px; padding: clamp(32px, 5vw, 56px); border-radius: 24px; background: linear-gradient(135deg, var(--accent) 40%, var(--accent-2) 260%); color: var(--accent-fg); }
.band p { max-width: 46ch; margin-top: 12px; font-size: 17px; }
.band-actions { flex: none; display: flex; flex-wrap: wrap; gap: 12px; }
.band-main { background: var(--accent-fg); color: var(--accent); }
.band-second { border-color: color-mix(in srgb, var(--accent-fg) 35%, transparent); color: var(--accent-fg); }
.band :focus-visible { outline-color: var(--accent-fg); }
@media (max-width: 760px) { .band { flex-direction: column; align-items: flex-start; } .band-actions { flex: initial; } }

.footer { margin-top: clamp(64px, 9vw, 112px); padding: 52px 0 36px; border-top: 1px solid var(--border); color: var(--muted); font-size: 14px; }
.footer-columns { display: grid; grid-template-columns: 2fr 1fr 1fr 1fr; gap: 36px; }
.footer .brand { color: var(--fg); }
.footer p { max-width: 38ch; margin-top: 14px; }
.footer h3 { color: var(--fg); font-size: 14px; }
.footer ul { margin-top: 10px; }
.footer li { padding: 4px 0; }
.footer a:hover { color: var(--fg); }
.footer-end { display: flex; flex-wrap: wrap; justify-content: space-between; gap: 8px 24px; margin-top: 44px; padding-top: 22px; border-top: 1px solid var(--border); font-size: 13px; }
.footer code { font-family: var(--mono); font-size: 12px; overflow-wrap: anywhere; }
@media (max-width: 760px) { .footer-columns { grid-template-columns: 1fr 1fr; } }
@media (prefers-reduced-motion: reduce) { html { scroll-behavior: auto; } .button { transition: none; } }
`;
