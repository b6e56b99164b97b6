import {
  type ApiError,
  type ApiErrorInit,
  createApiError,
  createApiErrorResponse,
} from '@vantrel/contracts/api-errors';
import type { Response } from 'express';

export interface SseErrorPayload {
  message: string;
  error: ApiError;
}

export function sendApiError(
  response: Response,
  status: number,
  code: string,
  message: string,
  extras: ApiErrorInit = {},
): Response {
  return response
    .status(status)
    .json(createApiErrorResponse(createApiError(code, message, extras)));
}

/** Data of `error` events: the message stands outside the error object too, for older clients. */
export function createSseErrorPayload(
  code: string,
  message: string,
  extras: ApiErrorInit = {},
): SseErrorPayload {
  return { message, error: createApiError(code, message, extras) };
}

/** The older route families answer `error` as a plain text. */
export function sendTextError(response: Response, status: number, text: string): Response {
  return response.status(status).json({ error: text });
}
