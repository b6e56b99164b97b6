/*
 * Serves the pages that show a skill's work and the asset files they load. Both look the id up
 * among skills and design templates alike, and failures are answered as text, since a browser
 * shows them directly. The example route rewrites asset addresses so that they lead back to the
 * asset route.
 */
import { stat } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import { isInside } from '@vantrel/platform/files';
import { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { orTextPage, sendText } from '../http/failure-answers.ts';
import { findExamplePage } from './skills/example-page.ts';
import { findSkillById } from './skills/skill-ids.ts';

/** Anyone may have written a skill's pages: their scripts run, but without the daemon's origin. */
const SANDBOX = 'sandbox allow-scripts';

export function registerSkillPageRoutes(
  app: Router,
  { resources }: Pick<RouteContext, 'resources'>,
): void {
  const { listAllSkillLikeEntries, mimeFor } = resources;
  const routes = Router();

  routes.get('/api/skills/:id/example', async (request, response) => {
    const page = await findExamplePage(await listAllSkillLikeEntries(), request.params.id);
    if ('missing' in page) return sendText(response, 404, page.missing);
    response.set('Content-Security-Policy', SANDBOX).type('text/html').send(page.html);
  });

  routes.get('/api/skills/:id/assets{/*path}', async (request, response) => {
    const skill = findSkillById(await listAllSkillLikeEntries(), request.params.id);
    if (!skill) return sendText(response, 404, 'skill not found');
    const assets = resolve(skill.dir, 'assets');
    // The segments arrive decoded, so `..%2FSKILL.md` is the single segment `../SKILL.md`. Only
    // the joined and resolved path shows where it leads, so the check comes after this. Without a
    // path, this is the assets folder itself, which fails the file test below.
    const file = resolve(assets, (request.params.path ?? []).join('/'));
    if (!isInside(assets, file)) return sendText(response, 400, 'invalid asset path');
    const found = await stat(file).catch(() => undefined);
    if (!found?.isFile() || basename(file).startsWith('.')) {
      return sendText(response, 404, 'asset not found');
    }
    const mime = mimeFor(file);
    // A sandboxed page has the origin `null`, so its own fetches need this header to read the
    // file.
    if (request.headers.origin === 'null') response.set('Access-Control-Allow-Origin', '*');
    if (/html|svg/.test(mime)) response.set('Content-Security-Policy', SANDBOX);
    // `sendFile` keeps a content type that is already set, so this one holds.
    response.type(mime);
    // Dot folders above the skill, such as the data folder's, are no reason to refuse its files.
    response.sendFile(file, { dotfiles: 'allow' });
  });

  routes.use(orTextPage);
  app.use(routes);
}
