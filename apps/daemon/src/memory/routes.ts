/*
 * Registers the HTTP routes of the memory: listing, index, configuration, entries, extraction and
 * a live event stream. Except for the stream, each handler is wrapped by `answering`, which sends
 * what it returns as JSON and turns what it throws into an error response. Express tries routes in
 * the order of registration, so fixed paths such as `/api/memory/index` must stay above the
 * `/api/memory/:id` route of the same method, or their last segment would be read as an id.
 */
import { failureMessage, failureText } from '@vantrel/platform/failure-text';
import type { Request, Response, Router } from 'express';
import type { RouteContext } from '../context.ts';
import { sendTextError } from '../http/responses.ts';
import { maskMemoryExtractionConfig, readMemoryConfig, updateMemoryConfig } from './config.ts';
import { type MemoryEventMap, memoryEvents } from './events.ts';
import { extractFromMessage } from './extraction/extract-from-message.ts';
import { extractWithLLM } from './extraction/extract-with-llm.ts';
import {
  clearExtractions,
  listExtractions,
  removeExtraction,
} from './extraction/extraction-log.ts';
import { memoryDir } from './folder.ts';
import { composeMemoryBody } from './prompt-block.ts';
import { bodyOf, configPatch, entryInput, given, idOf, readChatProvider } from './route-input.ts';
import {
  deleteMemoryEntry,
  listMemoryEntries,
  readMemoryEntry,
  readMemoryIndex,
  upsertMemoryEntry,
  writeMemoryIndex,
} from './store.ts';

export function registerMemoryRoutes(
  app: Router,
  { paths, http }: Pick<RouteContext, 'paths' | 'http'>,
): void {
  const dataDir = paths.RUNTIME_DATA_DIR;

  app.get(
    '/api/memory',
    answering(async () => {
      const [{ enabled, extraction }, index, entries] = await Promise.all([
        readMemoryConfig(dataDir),
        readMemoryIndex(dataDir),
        listMemoryEntries(dataDir),
      ]);
      return {
        enabled,
        rootDir: memoryDir(dataDir),
        index,
        entries,
        extraction: maskMemoryExtractionConfig(extraction),
      };
    }, failedReading),
  );
  app.put(
    '/api/memory/index',
    answering(async (request) => {
      const { index } = bodyOf(request);
      // An empty string passes, so a client can blank the index; only a missing or non-text value
      // is refused.
      if (typeof index !== 'string') throw new Error('memory index text required');
      await writeMemoryIndex(dataDir, index);
      return { index };
    }),
  );
  app.patch(
    '/api/memory/config',
    answering(async (request) => {
      const body = bodyOf(request);
      // The patch is built from the configuration that the update hands over, not from one read
      // earlier, because `configPatch` may carry the stored key along.
      const config = await updateMemoryConfig(dataDir, (current) => configPatch(body, current));
      return {
        enabled: config.enabled,
        extraction: maskMemoryExtractionConfig(config.extraction),
      };
    }),
  );
  // Stands outside `answering` because the response stays open. No event slips in between
  // `connected` and the listeners: both happen in the same synchronous run.
  app.get('/api/memory/events', (_request, response) => {
    const stream = http.createSseResponse(response);
    stream.send('connected', { at: Date.now() });
    const onChange = (change: MemoryEventMap['change'][0]) => stream.send('change', change);
    const onExtraction = (attempt: MemoryEventMap['extraction'][0]) =>
      stream.send('extraction', attempt);
    memoryEvents.on('change', onChange).on('extraction', onExtraction);
    // Needs the same function objects that were attached. Without it, each closed connection would
    // leave two listeners writing to a dead stream.
    response.on('close', () => {
      memoryEvents.off('change', onChange).off('extraction', onExtraction);
    });
  });
  app.get(
    '/api/memory/extractions',
    answering(() => ({ extractions: listExtractions() }), failedReading),
  );
  app.delete(
    '/api/memory/extractions',
    answering(() => ({ removed: clearExtractions() })),
  );
  app.delete(
    '/api/memory/extractions/:id',
    answering((request) => ({ removed: removeExtraction(idOf(request)) })),
  );
  app.post(
    '/api/memory/extract',
    answering(async (request) => {
      const { chatProvider, ...body } = bodyOf(request);
      const userMessage = given(body['userMessage']);
      const assistantMessage = given(body['assistantMessage']);
      // Without an assistant's answer only the user's message is examined, and the client waits
      // for the ids or entries that changed. With one, the work goes to the model in the
      // background and `changed` is empty; a blank user message then starts nothing.
      if (!assistantMessage.trim()) {
        return { changed: await extractFromMessage(dataDir, userMessage), attemptedLLM: false };
      }
      const attemptedLLM = userMessage.trim() !== '';
      if (attemptedLLM) {
        // Not awaited, so a slow model doesn't hold up the answer; the outcome shows in the
        // extraction list and on the event stream. The `catch` is needed because Node ends the
        // process on an unhandled rejection by default.
        void extractWithLLM(
          dataDir,
          { userMessage, assistantMessage },
          { projectRoot: paths.PROJECT_ROOT, chatProvider: readChatProvider(chatProvider) },
        ).catch((error: unknown) => {
          console.error('[memory-llm] background failed (http extract)', failureMessage(error));
        });
      }
      return { changed: [], attemptedLLM };
    }),
  );
  app.get(
    '/api/memory/system-prompt',
    answering(async () => ({ body: await composeMemoryBody(dataDir) }), {
      status: 500,
      text: failureMessage,
    }),
  );
  app.post(
    '/api/memory',
    answering(async (request) => ({
      entry: await upsertMemoryEntry(dataDir, entryInput(bodyOf(request))),
    })),
  );
  // An id of the wrong form and one without a file both end in the 404.
  app.get(
    '/api/memory/:id',
    answering(async (request, response) => {
      const entry = await readMemoryEntry(dataDir, idOf(request));
      return entry ? { entry } : sendTextError(response, 404, 'memory not found');
    }),
  );
  app.put(
    '/api/memory/:id',
    answering(async (request) => {
      // The id from the path comes last in the spread, so it wins over one in the body. If it
      // lacks the form of an id, the store makes one, and the answer may carry another id than the
      // path.
      const input = { ...entryInput(bodyOf(request)), id: idOf(request) };
      return { entry: await upsertMemoryEntry(dataDir, input) };
    }),
  );
  // Answers `ok` for an entry that doesn't exist too, so repeating a delete is harmless.
  app.delete(
    '/api/memory/:id',
    answering(async (request) => {
      await deleteMemoryEntry(dataDir, idOf(request));
      return { ok: true };
    }),
  );
}

interface ErrorForm {
  status: number;
  text(error: unknown): string;
}

const refused: ErrorForm = { status: 400, text: failureMessage };
/**
 * For reads that take no input from the client, where a failure can't be the request's fault.
 */
const failedReading: ErrorForm = { status: 500, text: failureText };

/**
 * Awaiting inside the `try` treats plain values, promises, thrown errors and rejections alike. By
 * default a failure counts as a bad request, with status 400.
 */
function answering(
  answer: (request: Request, response: Response) => unknown,
  { status, text }: ErrorForm = refused,
) {
  return async (request: Request, response: Response) => {
    try {
      const body = await answer(request, response);
      // A handler may have responded itself, as the 404 above does; sending again would throw.
      if (!response.headersSent) response.json(body);
    } catch (error) {
      sendTextError(response, status, text(error));
    }
  };
}
