/*
 * Registers the HTTP routes for MCP: install details, reading and replacing the server list and,
 * through registerOAuthRoutes, the sign-in. The routes defined here pass the ownPages gate before
 * their handler runs, and the same gate is handed on to the OAuth routes. The list isn't held in
 * memory here but goes through readMcpConfig and writeMcpConfig on each request.
 */
import { failureMessage } from '@vantrel/platform/failure-text';
import { isRecord } from '@vantrel/platform/records';
import type { Router } from 'express';
import { sameOriginOnly } from '../http/gates.ts';
import { sendTextError } from '../http/responses.ts';
import { buildInstallPayload, type McpInstallPayload } from './install-info.ts';
import { type McpContext, registerOAuthRoutes } from './oauth-routes.ts';
import { readMcpConfig, writeMcpConfig } from './server-list.ts';
import { MCP_TEMPLATES } from './templates.ts';

const INSTALL_INFO_TTL_MS = 5000;

export function registerMcpRoutes(app: Router, context: McpContext): void {
  const { http, paths } = context;
  const dataDir = paths.RUNTIME_DATA_DIR;
  const ownPages = sameOriginOnly(http.resolvedPortRef);

  let installInfo: { payload: McpInstallPayload; madeAt: number } | undefined;
  app.get('/api/mcp/install-info', ownPages, (_request, response) => {
    // A monotonic clock, so setting the system time can't stretch or cut the payload's lifetime.
    const now = performance.now();
    // At 4999 ms the old payload is served again, at 5000 it is rebuilt; a changed port can thus
    // show up to five seconds late.
    if (!installInfo || now - installInfo.madeAt >= INSTALL_INFO_TTL_MS) {
      const payload = buildInstallPayload({
        nodeBin: paths.VX_NODE_BIN,
        cliPath: paths.VX_BIN,
        dataDir,
        port: http.resolvedPortRef.current,
      });
      installInfo = { payload, madeAt: now };
    }
    response.json(installInfo.payload);
  });

  app.get('/api/mcp/servers', ownPages, async (_request, response) => {
    try {
      const { servers } = await readMcpConfig(dataDir);
      response.json({ servers, templates: MCP_TEMPLATES });
    } catch (error) {
      sendTextError(response, 500, failureMessage(error));
    }
  });
  app.put('/api/mcp/servers', ownPages, async ({ body }, response) => {
    try {
      // Anything else would store an empty list: every server gone, with its keys.
      if (!isRecord(body) || !Array.isArray(body['servers'])) {
        // Caught just below, so the client gets this text and the stored list stays untouched.
        throw new Error('servers must be an array');
      }
      // The answer holds what was stored, so a client can see which of its entries were dropped as
      // invalid.
      const { servers } = await writeMcpConfig(dataDir, body);
      response.json({ servers, templates: MCP_TEMPLATES });
    } catch (error) {
      sendTextError(response, 400, failureMessage(error));
    }
  });

  registerOAuthRoutes(app, context, ownPages);
}
