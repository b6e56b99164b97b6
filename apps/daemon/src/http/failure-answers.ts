import { failureMessage, failureText } from '@vantrel/platform/failure-text';
import type { ErrorRequestHandler, Response } from 'express';
import { sendTextError } from './responses.ts';

/** Stands behind the routes of a router and answers what they throw. */
export const orAnswer =
  (answer: (response: Response, error: unknown) => unknown): ErrorRequestHandler =>
  (error, _request, response, next) => {
    // An address that can't be decoded is the client's fault, which Express answers itself.
    if (response.headersSent || error instanceof URIError) return next(error);
    answer(response, error);
  };

export const orMessage = (status: number) =>
  orAnswer((response, error) => sendTextError(response, status, failureMessage(error)));

/** The kind of error stands before its message. */
export const orPlainError = orAnswer((response, error) =>
  sendTextError(response, 500, failureText(error)),
);

/** Where pages and files are answered, so are failures: as text. */
export const orTextPage = orAnswer((response, error) =>
  sendText(response, 500, failureText(error)),
);

export const sendText = (response: Response, status: number, text: string): Response =>
  response.status(status).type('text/plain').send(text);
