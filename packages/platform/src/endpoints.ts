/** Every address outside the user's machine that the system may talk to. */
export const ENDPOINTS = {
  // Model providers: the origin alone, each call appends its path.
  anthropicApi: 'https://api.anthropic.com',
  openaiApi: 'https://api.openai.com',
  geminiApi: 'https://generativelanguage.googleapis.com',
  ollamaCloud: 'https://ollama.com',
} as const satisfies Record<string, string>;
