/** Stands between the layers of the prompt. */
export const RULE_SEPARATOR = '\n\n---\n\n';

/** Breaks each run of three backticks with zero-width spaces, so that the text can't close the fence around it. */
export function breakFences(text: string): string {
  return text.replaceAll('```', '`\u200b`\u200b`');
}
