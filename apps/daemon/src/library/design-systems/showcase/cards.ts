/*
 * Turns plain values into the small HTML fragments that the showcase repeats: cards, figures,
 * rows, quotes and answers. The functions are pure and return strings, which the callers join into
 * larger sections. Text is escaped at the moment it enters the markup, so callers pass it raw;
 * text escaped beforehand would show its entities to the reader. The two kinds of list row share
 * one builder and differ in their badge and value.
 */
import { escapeHtml } from '@vantrel/platform/html';

/** The showcase's repeated pieces. Every argument is plain text. */

export const featureCard = (icon: string, title: string, text: string): string =>
  `<article class="feature"><span class="icon" aria-hidden="true">${escapeHtml(icon)}</span>` +
  `<h3>${escapeHtml(title)}</h3><p>${escapeHtml(text)}</p></article>`;

/**
 * The delta is shown as given, sign and unit included; nothing is calculated from the value.
 */
export const kpi = (label: string, value: string, delta: string): string =>
  `<div class="kpi"><div class="kpi-label">${escapeHtml(label)}</div>` +
  `<div class="kpi-value">${escapeHtml(value)}</div>` +
  `<div class="kpi-delta">${escapeHtml(delta)}</div></div>`;

/**
 * Only the exact word "up" earns the arrow. Any other status, the empty string included, gets the
 * neutral dot.
 */
export const listRow = (name: string, meta: string, value: string, status: string): string =>
  row(name, meta, value, status === 'up' ? UP_BADGE : '<span class="pill">·</span>');

/**
 * Declared below its first mention, which works because listRow reads it when called and not while
 * the module loads. The same holds for row.
 */
const UP_BADGE = '<span class="pill pill-up">↑</span>';

/**
 * The empty value still produces its element, so both kinds of row have the same structure for the
 * style sheet.
 */
export const activityRow = (name: string, meta: string): string =>
  row(name, meta, '', '<span class="pill">●</span>');

/**
 * The badge is the one argument that goes in unescaped, because it is markup. Pass only constants
 * written in this module, never text from a caller.
 */
const row = (name: string, meta: string, value: string, badge: string): string =>
  `<div class="row"><div class="row-text"><div class="row-name">${escapeHtml(name)}</div>` +
  `<div class="row-meta">${escapeHtml(meta)}</div></div>` +
  `<div class="row-value">${escapeHtml(value)}</div>${badge}</div>`;

/**
 * The featured flag changes two classes together, the card's and the button's, because the
 * featured card swaps foreground and background and needs the filled button to match.
 */
export function priceCard(
  name: string,
  price: string,
  note: string,
  features: readonly string[],
  featured = false,
): string {
  // Features are escaped one by one before the list tags are added; escaping the joined string
  // would turn the tags into text.
  const items = features.map((feature) => `<li>${escapeHtml(feature)}</li>`).join('');
  return `<article class="price${featured ? ' price-featured' : ''}"><h3>${escapeHtml(name)}</h3>
<div class="amount">${escapeHtml(price)} <small>${escapeHtml(note)}</small></div>
<ul>${items}</ul>
<a class="button ${featured ? 'button-primary' : 'button-ghost'}" href="#">Choose ${escapeHtml(name)}</a></article>`;
}

export const quote = (text: string, name: string, role: string): string =>
  `<figure class="quote"><blockquote>${escapeHtml(text)}</blockquote>` +
  `<figcaption><span class="avatar" aria-hidden="true"></span><span><b>${escapeHtml(name)}</b>` +
  `<span class="quote-role">${escapeHtml(role)}</span></span></figcaption></figure>`;

export const faq = (question: string, answer: string): string =>
  `<div class="faq"><h3>${escapeHtml(question)}</h3><p>${escapeHtml(answer)}</p></div>`;
