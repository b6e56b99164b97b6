/** Text by locale tag, such as "en" or "zh-CN". */
export type LocalizedText = Record<string, string>;

/** The text for a locale, else for its language, else for the fallback, else the first there is. */
export function resolveLocalizedText(
  value: string | LocalizedText | null | undefined,
  locale?: string | null,
  fallbackLocale = 'en',
): string {
  if (!value) return '';
  if (typeof value === 'string') return value;
  const texts = new Map(Object.entries(value));
  const wanted = [locale, languageOf(locale), fallbackLocale, languageOf(fallbackLocale)];
  const candidates = wanted.map((tag) => (tag ? texts.get(tag) : undefined));
  return [...candidates, ...texts.values()].find(isNonEmptyText) ?? '';
}

function languageOf(locale: string | null | undefined): string | undefined {
  return locale?.split('-')[0];
}

/** The map may come from a manifest that nobody checked. */
function isNonEmptyText(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}
