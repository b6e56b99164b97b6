import { recordOf } from '@vantrel/platform/records';

const PLACEHOLDER = /\{\{\s*([A-Za-z_][\w-]*)\s*\}\}/g;

/** Fills a plugin's brief. A placeholder without a value stays, so that the user sees the gap. */
export function renderPluginBriefTemplate(template: unknown, inputs: unknown): string {
  if (typeof template !== 'string') return '';
  const values = new Map(Object.entries(recordOf(inputs)));
  return template.replace(PLACEHOLDER, (placeholder: string, key: string) => {
    const value = values.get(key);
    return value === undefined || value === null || value === '' ? placeholder : String(value);
  });
}
