/*
 * Writes the sections of the landing page as HTML strings, from the navigation at the top to the
 * footer. Product, tagline and id arrive as raw text and are escaped once, either here or in the
 * card and heading helpers, depending on who puts them into the markup. The remaining copy is
 * fixed and differs only in whether it passes through a helper. Links within the page rely on the
 * section ids, so an id and the links to it have to change together.
 */
import { escapeHtml } from '@vantrel/platform/html';
import { faq, featureCard, priceCard, quote } from './cards.ts';

/** The demo page of an invented product: a workspace for companies that live on subscriptions. */

export const brand = (product: string): string =>
  `<span class="brand"><span class="mark" aria-hidden="true"></span>${escapeHtml(product)}</span>`;

/**
 * Without a lede the && yields the empty string, which adds nothing, so no empty paragraph with
 * its margin is left behind.
 */
export const sectionHead = (eyebrow: string, title: string, lede = ''): string =>
  `<header class="section-head"><div class="eyebrow">${escapeHtml(eyebrow)}</div>` +
  `<h2>${escapeHtml(title)}</h2>${lede && `<p class="section-lede">${escapeHtml(lede)}</p>`}</header>`;

/**
 * The targets #features, #pricing and #faq are ids set by sections further down; renaming one
 * there leaves its link here without effect. Two entries lead to #faq on purpose of the markup, so
 * both move if that id does. The brand comes from the helper already escaped and must not be
 * escaped again.
 */
export const navigation = (
  product: string,
): string => `<nav class="nav" aria-label="Main"><div class="wrap">
<a class="brand-link" href="#">${brand(product)}</a>
<div class="nav-links"><a href="#features">Product</a><a href="#preview">Workspace</a><a href="#pricing">Pricing</a><a href="#faq">Docs</a><a href="#faq">Customers</a></div>
<div class="gap"></div>
<a class="sign-in" href="#">Sign in</a>
<a class="button button-inverted" href="#">Get started →</a>
</div></nav>`;

/**
 * The product name goes straight into the markup three times, and each place needs its own escape.
 * The em element is what the style sheet fills with the accent gradient, so it is there for its
 * look as much as its emphasis.
 */
export const hero = (
  product: string,
  tagline: string,
): string => `<header class="hero"><div class="wrap">
<div class="hero-pill"><span class="dot"></span><span>${escapeHtml(product)} · live preview</span></div>
<h1><em>${escapeHtml(product)}</em> finds what changed, and ${escapeHtml(product)} tells you why</h1>
<p class="lede">${escapeHtml(tagline)}</p>
<div class="actions"><a class="button button-primary" href="#">Start a free trial</a><a class="button button-ghost" href="#preview">See the workspace</a></div>
<div class="proof"><div><b>4.8 of 5</b><span>average rating</span></div><div><b>ISO 27001</b><span>certified</span></div><div><b>2,400</b><span>active teams</span></div></div>
</div></header>`;

/**
 * Kept as raw text: the ampersand in "Marrow & Pine" becomes an entity only when the strip is
 * written.
 */
const COMPANIES = [
  'Tidewright',
  'Kestrel Row',
  'Oakhollow',
  'Fennick Rail',
  'Marrow & Pine',
  'Lumbard',
];

/**
 * The names are joined without a separator, as the spacing comes from the flex gap in the style
 * sheet.
 */
export const logoStrip = (): string => `<section class="logos"><div class="wrap">
<div class="logos-label">At work every day in</div>
<div class="logos-row">${COMPANIES.map((name) => `<span>${escapeHtml(name)}</span>`).join('')}</div>
</div></section>`;

/**
 * The product goes into the lede unescaped because sectionHead escapes the whole sentence.
 * Escaping it here too would turn "A & B" into "A &amp;amp; B" in the markup, and the reader would
 * see "A &amp; B". The six cards fill two rows of the three-column grid, or three rows of two on
 * narrower screens.
 */
export const features = (
  product: string,
): string => `<section class="section" id="features"><div class="wrap">
${sectionHead('Product', 'Fewer charts, more answers', `${product} reads your billing, usage and support records, and puts the one thing worth knowing first.`)}
<div class="features">
${featureCard('★', 'The morning line', 'One sentence at eight o’clock: what moved since yesterday, and by how much.')}
${featureCard('◐', 'Half-finished is fine', 'Numbers that are still coming in are marked as such, not rounded into certainty.')}
${featureCard('⌘', 'Keyboard first', 'Jump to any account, invoice or note without lifting your hands.')}
${featureCard('■', 'One record each', 'Billing, usage and support meet on a single page for every customer.')}
${featureCard('↗', 'Renewals ahead of time', 'See who is due in ninety days and what they have used so far.')}
${featureCard('∞', 'History that stays', 'Every figure keeps its past values, so last year’s report still adds up.')}
</div></div></section>`;

/**
 * Only the middle plan passes true and is drawn inverted. The plan name also ends up in the
 * button, "Choose Team", so it should read well after that verb.
 */
export const pricing = (): string => `<section class="section" id="pricing"><div class="wrap">
${sectionHead('Pricing', 'Pay for the people who use it', 'Readers are free on every plan. Change or cancel at the end of any month.')}
<div class="prices">
${priceCard('Solo', '$0', 'for one person', ['One workspace', 'Three months of history', 'Daily summary', 'Help by email'])}
${priceCard('Team', '$18', 'a seat, each month', ['Unlimited workspaces', 'All of your history', 'Renewal calendar', 'Answers within four hours'], true)}
${priceCard('Enterprise', 'Custom', 'billed yearly', ['Single sign-on', 'Data kept in your region', 'Audit log', 'A person you can call'])}
</div></div></section>`;

/**
 * The heading has no lede here, so the quotes follow directly after the title. The quotation marks
 * belong to the text; neither the helper nor the style sheet adds any.
 */
export const testimonials = (): string => `<section class="section"><div class="wrap">
${sectionHead('Customers', 'What changed on a Monday')}
<div class="quotes">
${quote('“We used to spend the first hour arguing about whose number was right. Now we spend it on the customer.”', 'Ines Varga', 'Head of Operations · Tidewright')}
${quote('“It told us about a renewal we had written off. They are still with us.”', 'Tom Adeyemi', 'Account Director · Fennick Rail')}
</div></div></section>`;

/**
 * The id faq is what the navigation points to under both Docs and Customers.
 */
export const questions = (): string => `<section class="section" id="faq"><div class="wrap">
${sectionHead('Questions', 'Before you ask your finance team')}
<div class="faqs">
${faq('How long does it take to set up?', 'About twenty minutes for the usual billing systems. Older records arrive overnight.')}
${faq('Can we take our data with us?', 'Yes. Export everything as plain tables whenever you like, also after you cancel.')}
${faq('Who can see the revenue figures?', 'Only the people you name. Everyone else sees accounts without amounts.')}
${faq('What happens after the trial?', 'You move to Solo and keep your workspace. Nothing is charged by itself.')}
</div></div></section>`;

/**
 * Builds its heading by hand instead of through sectionHead, because the band puts heading and
 * sentence beside the buttons. It still sits in a section element, so the shared h2 rules apply.
 */
export const callToAction =
  (): string => `<section class="section"><div class="wrap"><div class="band">
<div><h2>Know by Monday morning</h2><p>Connect one billing system today and read your first summary tomorrow.</p></div>
<div class="band-actions"><a class="button band-main" href="#">Start a free trial</a><a class="button band-second" href="#">Talk to a person</a></div>
</div></div></section>`;

/**
 * The keys become the column headings and appear in the order written here. The footer grid has
 * one wide column for the brand and three for these groups, so a fourth group would wrap onto a
 * new row.
 */
const FOOTER_LINKS = {
  Product: ['Overview', 'Workspace', 'Pricing', 'What’s new'],
  Company: ['About', 'Customers', 'Careers', 'Contact'],
  Resources: ['Docs', 'Guides', 'Status', 'Security'],
};

/**
 * Takes the year as an argument and not from the clock, so the same input gives the same footer.
 * Being a number, it needs no escape, unlike the id, which is shown as part of a path.
 */
export function footer(product: string, tagline: string, id: string, year: number): string {
  const columns = Object.entries(FOOTER_LINKS).map(([title, links]) => {
    const items = links.map((link) => `<li><a href="#">${escapeHtml(link)}</a></li>`);
    // The title goes in without an escape, since it is a key of the constant above. A key with an
    // ampersand or angle bracket would have to be written as an entity or escaped here.
    return `<div><h3>${title}</h3><ul>${items.join('')}</ul></div>`;
  });
  return `<footer class="footer"><div class="wrap">
<div class="footer-columns"><div>${brand(product)}<p>${escapeHtml(tagline)}</p></div>${columns.join('')}</div>
<div class="footer-end"><span>© ${year} ${escapeHtml(product)}. All rights reserved.</span><span>Showcase rendered from <code>design-systems/${escapeHtml(id)}/DESIGN.md</code></span></div>
</div></footer>`;
}
