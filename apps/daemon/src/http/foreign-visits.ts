import type { RequestHandler } from 'express';

/**
 * Designs are pages that anybody may have written, and share the API's origin. A page of another site
 * that opens one gets it in a sandbox; opened by the user or the interface, it keeps its storage.
 */
export const sandboxForeignVisits: RequestHandler = (request, response, next) => {
  const { 'sec-fetch-site': site, 'sec-fetch-mode': mode } = request.headers;
  if (site === 'cross-site' && mode === 'navigate') {
    response.setHeader('Content-Security-Policy', 'sandbox allow-scripts');
  }
  next();
};
