/*
 * Serves the pet listing, the sync from the community catalogues and the spritesheet images over
 * HTTP. The JSON routes and the image route sit on separate routers, so that each group gets its
 * own error handler.
 */
import { failureMessage } from '@vantrel/platform/failure-text';
import { recordOf } from '@vantrel/platform/records';
import { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { orPlainError, orTextPage, sendText } from '../http/failure-answers.ts';
import { sendTextError } from '../http/responses.ts';
import { listCodexPets, readCodexPetSpritesheet } from './pets/codex-pets.ts';
import { syncCommunityPets } from './pets/community-pets-sync.ts';

/**
 * PNG is absent because it is the fallback for any extension not found here.
 */
const SHEET_TYPES: Readonly<Record<string, string>> = { webp: 'image/webp', gif: 'image/gif' };

export function registerPetRoutes(app: Router, { paths }: Pick<RouteContext, 'paths'>): void {
  const bundledRoot = paths.BUNDLED_PETS_DIR;
  const routes = Router();
  const pages = Router();

  routes.get('/api/codex-pets', async (_request, response) => {
    response.json(await listCodexPets({ baseUrl: '', bundledRoot }));
  });

  routes.post('/api/codex-pets/sync', async (request, response) => {
    const { source, force } = recordOf(request.body);
    try {
      // An unknown source becomes "all" here, whereas `syncCommunityPets` would select no
      // catalogue for it.
      const known = source === 'petshare' || source === 'hatchery' ? source : 'all';
      response.json(await syncCommunityPets({ source: known, force: Boolean(force) }));
    } catch (error) {
      sendTextError(response, 500, failureMessage(error));
    }
  });

  pages.get('/api/codex-pets/:id/spritesheet', async (request, response) => {
    response.set('Cache-Control', 'no-store');
    const sheet = await readCodexPetSpritesheet(request.params.id, { bundledRoot });
    if (!sheet) return sendText(response, 404, 'codex pet spritesheet not found');
    // Pages with an opaque origin, such as sandboxed frames, send `Origin: null`; the header lets
    // them read the image.
    if (request.headers.origin === 'null') response.set('Access-Control-Allow-Origin', 'null');
    response.type(SHEET_TYPES[sheet.ext] ?? 'image/png');
    // The user's pets lie under `.codex` by default, a path that `sendFile` may refuse unless
    // dotfiles are allowed. `cacheControl: false` leaves the `no-store` set above in charge.
    response.sendFile(sheet.absPath, { dotfiles: 'allow', cacheControl: false });
  });

  // Express passes an error on to handlers registered later, so these must follow the routes.
  routes.use(orPlainError);
  pages.use(orTextPage);
  app.use(routes, pages);
}
