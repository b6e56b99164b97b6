/*
 * Translates one chat request into the URL and JSON body that the chosen protocol expects for a
 * streamed answer. It sends nothing and leaves the API key out: relayChat adds the headers, and
 * the route logs the note. OpenAI, Azure and Ollama get the system prompt as the first message,
 * while Anthropic and Gemini get it in a field of its own.
 */
import {
  appendVersionedApiPath,
  azureChatAddress,
  googleModelUrl,
  ollamaChatUrl,
} from '../addresses.ts';
import type { ProviderProtocol } from '../protocols.ts';
import type { ProxyChat } from './chat-request.ts';

const DEFAULT_MAX_TOKENS = 8192;

export interface UpstreamRequest {
  url: string;
  payload: Record<string, unknown>;
  /** What the log says of the request. */
  note: string;
}

export function upstreamRequest(protocol: ProviderProtocol, chat: ProxyChat): UpstreamRequest {
  const { baseUrl, model, systemPrompt, maxTokens = DEFAULT_MAX_TOKENS } = chat;
  const note = `model=${model}`;
  const openAiMessages = systemPrompt
    ? [{ role: 'system', content: systemPrompt }, ...chat.messages]
    : chat.messages;
  switch (protocol) {
    case 'anthropic':
      return {
        url: appendVersionedApiPath(baseUrl, '/messages'),
        payload: {
          model,
          max_tokens: maxTokens,
          messages: chat.messages,
          stream: true,
          ...(systemPrompt ? { system: systemPrompt } : {}),
        },
        note,
      };
    case 'openai':
      return {
        url: appendVersionedApiPath(baseUrl, '/chat/completions'),
        payload: { model, messages: openAiMessages, max_tokens: maxTokens, stream: true },
        note,
      };
    case 'azure': {
      // The address decides whether the body must name the model, so url and modelInBody have to
      // come from the same call.
      const { url, modelInBody, apiVersion } = azureChatAddress(baseUrl, model, chat.apiVersion);
      const payload = { messages: openAiMessages, max_tokens: maxTokens, stream: true };
      return {
        url,
        payload: modelInBody ? { model, ...payload } : payload,
        note: `deployment=${model} api-version=${apiVersion ?? 'omitted'}`,
      };
    }
    case 'google':
      // alt=sse makes Gemini send SSE frames, which the relay reads; otherwise it streams a JSON
      // array. In the contents, 'assistant' becomes 'model' and any other role becomes 'user'.
      return {
        url: googleModelUrl(baseUrl, model, 'streamGenerateContent', { alt: 'sse' }),
        payload: {
          contents: chat.messages.map(({ role, content }) => ({
            role: role === 'assistant' ? 'model' : 'user',
            parts: [{ text: content }],
          })),
          generationConfig: { maxOutputTokens: maxTokens },
          ...(systemPrompt ? { systemInstruction: { parts: [{ text: systemPrompt }] } } : {}),
        },
        note,
      };
    case 'ollama':
      // Reads chat.maxTokens, not the defaulted maxTokens, so without a limit from the client
      // Ollama gets none instead of 8192.
      return {
        url: ollamaChatUrl(baseUrl),
        payload: {
          model,
          messages: openAiMessages,
          stream: true,
          ...(chat.maxTokens ? { options: { num_predict: chat.maxTokens } } : {}),
        },
        note,
      };
  }
}
