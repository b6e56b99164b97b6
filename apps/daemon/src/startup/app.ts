import express, { type Express } from 'express';
import { sandboxForeignVisits } from '../http/foreign-visits.ts';
import { apiTokenGate, browserOriginGate } from '../http/gates.ts';
import { configuredAllowedOrigins, isLoopbackHostname2 } from '../http/origins.ts';
import type { Daemon } from './daemon.ts';

const JSON_BODY_LIMIT = 4 * 1024 * 1024;

export interface AccessRules {
  extraOrigins: string[];
  apiToken: string;
}

/** Refuses a daemon that others could reach without a token. */
export function readAccessRules({ bindHost }: Daemon): AccessRules {
  const extraOrigins = configuredAllowedOrigins();
  const apiToken = (process.env['VX_API_TOKEN'] ?? '').trim();
  if (!apiToken && !isLoopbackHostname2(bindHost)) {
    throw new Error(
      `VX_BIND_HOST=${bindHost} requires VX_API_TOKEN to be set. Generate one with \`openssl rand -hex 32\` and re-launch. (Loopback hosts 127.0.0.1 / ::1 / localhost do not need a token.)`,
    );
  }
  return { extraOrigins, apiToken };
}

/** The application with all that stands before its routes. */
export function createApp(daemon: Daemon, { extraOrigins, apiToken }: AccessRules): Express {
  const app = express();
  // Stacks and paths of this machine stay out of error pages.
  app.set('env', 'production');
  app.disable('x-powered-by');
  app.use(express.json({ limit: JSON_BODY_LIMIT }));
  if (apiToken) app.use('/api', apiTokenGate(apiToken));
  const { bindHost } = daemon;
  const currentPort = () => daemon.resolvedPort;
  app.use('/api', browserOriginGate({ currentPort, bindHost, extraOrigins }));
  app.use(['/api/projects', '/artifacts'], sandboxForeignVisits);
  return app;
}
