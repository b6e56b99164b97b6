import { failureText } from '@vantrel/platform/failure-text';
import type { ErrorRequestHandler, Response } from 'express';
import { sendTextError } from '../http/responses.ts';

// Each stands last in a router and answers what its routes throw, in the form they use.

const answering =
  (answer: (response: Response, failure: string) => unknown): ErrorRequestHandler =>
  (error, _request, response, next) => {
    // An address that can't be decoded is the client's fault, which Express answers itself.
    if (response.headersSent || error instanceof URIError) return next(error);
    answer(response, failureText(error));
  };

/** `error` is a plain text. */
export const orPlainError = answering((response, failure) => sendTextError(response, 500, failure));

/** Where pages and files are answered, so are failures: as text. */
export const orTextPage = answering((response, failure) => sendText(response, 500, failure));

export const sendText = (response: Response, status: number, text: string): Response =>
  response.status(status).type('text/plain').send(text);
