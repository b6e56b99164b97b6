import { failureMessage } from '@vantrel/platform/failure-text';
import type { ErrorRequestHandler, Response } from 'express';

/** What may stand beside an error's code and message. */
export interface ApiErrorExtras {
  details?: unknown;
  retryable?: boolean;
  [member: string]: unknown;
}

export interface ApiErrorObject extends ApiErrorExtras {
  code: string;
  message: string;
}

export interface SseErrorPayload {
  message: string;
  error: ApiErrorObject;
}

export function createCompatApiError(
  code: string,
  message: string,
  extras: ApiErrorExtras = {},
): ApiErrorObject {
  return { code, message, ...extras };
}

export function createCompatApiErrorResponse(
  code: string,
  message: string,
  extras: ApiErrorExtras = {},
): { error: ApiErrorObject } {
  return { error: createCompatApiError(code, message, extras) };
}

export function sendApiError(
  response: Response,
  status: number,
  code: string,
  message: string,
  extras: ApiErrorExtras = {},
): Response {
  return response.status(status).json(createCompatApiErrorResponse(code, message, extras));
}

/** Data of `error` events: the message stands outside the error object too, for older clients. */
export function createSseErrorPayload(
  code: string,
  message: string,
  extras: ApiErrorExtras = {},
): SseErrorPayload {
  return { message, error: createCompatApiError(code, message, extras) };
}

/** The older route families answer `error` as a plain text. */
export function sendTextError(response: Response, status: number, text: string): Response {
  return response.status(status).json({ error: text });
}

/** Stands behind the routes of a router and answers the message of what they throw. */
export const orMessage =
  (status: number): ErrorRequestHandler =>
  (error, _request, response, next) => {
    // An address that can't be decoded is the client's fault, which Express answers itself.
    if (response.headersSent || error instanceof URIError) return next(error);
    sendTextError(response, status, failureMessage(error));
  };
