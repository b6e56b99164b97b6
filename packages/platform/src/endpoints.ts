/** Every address outside the user's machine that the system may talk to. */
export const ENDPOINTS = {
  // Model providers: the origin alone, each call appends its path.
  anthropicApi: 'https://api.anthropic.com',
  openaiApi: 'https://api.openai.com',
  geminiApi: 'https://generativelanguage.googleapis.com',
  ollamaCloud: 'https://ollama.com',
  // Media generation and web research. Users can set another address for each in the settings.
  volcengineArkApi: 'https://ark.cn-beijing.volces.com',
  xaiApi: 'https://api.x.ai',
  blackForestLabsApi: 'https://api.bfl.ai',
  falRun: 'https://fal.run',
  replicateApi: 'https://api.replicate.com',
  minimaxApi: 'https://api.minimax.io',
  elevenLabsApi: 'https://api.elevenlabs.io',
  fishAudioApi: 'https://api.fish.audio',
  senseAudioApi: 'https://api.senseaudio.cn',
  tavilyApi: 'https://api.tavily.com',
  // Telemetry, with the user's consent only.
  langfuseCloud: 'https://cloud.langfuse.com',
  posthogCloud: 'https://us.i.posthog.com',
} as const satisfies Record<string, string>;
