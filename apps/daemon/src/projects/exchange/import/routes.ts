/*
 * Registers two routes that create projects: one unpacks an uploaded zip into a new project
 * folder, the other links a folder that stays where it is. Each settles the files and the entry
 * page first and then calls `insertImported`, so the database is written last. Failures in the
 * import work are answered with 400, as plain text errors for the zip and as coded API errors for
 * the folder.
 */
import { rm } from 'node:fs/promises';
import { basename } from 'node:path';
import { failureText } from '@vantrel/platform/failure-text';
import { recordOf, textOf } from '@vantrel/platform/records';
import type { Router } from 'express';
import type { RouteContext } from '../../../context.ts';
import { DESKTOP_IMPORT_TOKEN_HEADER } from '../../../http/desktop-import-token.ts';
import { sendTextError } from '../../../http/responses.ts';
import type { NewProject } from '../../../store/projects.ts';
import { admitFolderImport } from './desktop-gate.ts';
import { findImportFolder } from './import-folder.ts';

type ImportRoutesContext = Pick<
  RouteContext,
  | 'db'
  | 'http'
  | 'uploads'
  | 'ids'
  | 'paths'
  | 'imports'
  | 'auth'
  | 'projectStore'
  | 'conversations'
  | 'projectFiles'
>;

export function registerImportRoutes(app: Router, context: ImportRoutesContext): void {
  const { db, http, uploads, ids, paths, imports, auth, projectStore } = context;
  const { sendApiError } = http;

  app.post(
    '/api/import/claude-design',
    uploads.importUpload.single('file'),
    async (request, response) => {
      const { file } = request;
      if (!file) return sendTextError(response, 400, 'zip file required');
      const fileName = file.originalname || 'Claude Design export.zip';
      // A failure is turned into its text, so a string here means refusal and an object means
      // success. That lets the upload be deleted in one place for both.
      const result = /\.zip$/i.test(fileName)
        ? await importArchive(file.path, fileName).catch((error) => failureText(error))
        : 'expected a .zip file';
      // Comes before the answer, so a client that has its answer finds no upload left. A failed
      // deletion does not change the result.
      await rm(file.path, { force: true }).catch(() => {});
      if (typeof result === 'string') sendTextError(response, 400, result);
      else response.json(result);
    },
  );

  async function importArchive(archivePath: string, fileName: string) {
    // The id is needed before there is a row, because the folder is named by it. The insert stays
    // inside the `try` so that its failure removes the unpacked files too.
    const id = ids.randomId();
    try {
      const folder = imports.projectDir(paths.PROJECTS_DIR, id);
      const { entryFile, files } = await imports.importClaudeDesignZip(archivePath, folder);
      // `export.ZIP` gives the name `export`; a file called just `.zip` leaves nothing and gets
      // the fallback.
      const project = {
        id,
        name: fileName.replace(/\.zip$/i, '').trim() || 'Claude Design import',
        pendingPrompt: `This project was imported from the Claude Design ZIP "${fileName}". Continue editing "${entryFile}".`,
        metadata: {
          kind: 'prototype',
          importedFrom: 'claude-design',
          entryFile,
          sourceFileName: fileName,
        },
      };
      const inserted = insertImported(project, 'Imported Claude Design project', entryFile);
      return { ...inserted, entryFile, files };
    } catch (error) {
      // Nobody knows of this folder yet, so nobody would ever remove it.
      await projectStore.removeProjectDir(paths.PROJECTS_DIR, id).catch(() => {});
      throw error;
    }
  }

  app.post('/api/import/folder', async (request, response) => {
    const body = recordOf(request.body);
    const { baseDir } = body;
    // Checked ahead of the gate, so a request without a folder does not use up its token.
    if (typeof baseDir !== 'string' || !baseDir.trim()) {
      return sendApiError(response, 400, 'BAD_REQUEST', 'baseDir required');
    }
    const token = request.get(DESKTOP_IMPORT_TOKEN_HEADER) ?? '';
    // The gate gets the path as it was sent, untrimmed, since the token is verified against it. It
    // is asked before the disk is touched, so a refused request does not learn whether the folder
    // exists.
    const admission = admitFolderImport(auth, baseDir, token, Date.now());
    if ('refusal' in admission) {
      const { status, code, message, extras } = admission.refusal;
      return sendApiError(response, status, code, message, extras);
    }
    try {
      const found = await findImportFolder(baseDir.trim(), paths.RUNTIME_DATA_DIR_CANONICAL);
      if ('refusal' in found) return sendApiError(response, 400, 'BAD_REQUEST', found.refusal);
      const entryFile = await imports.detectEntryFile(found.folder);
      // With `||` a blank name also falls back to the folder's own name, which `??` would not do.
      const name = textOf(body['name'])?.trim() || basename(found.folder);
      // `baseDir` is the resolved path, not the one sent. `fromTrustedPicker` is left out when the
      // gate was off, never stored as false.
      const project = {
        id: ids.randomId(),
        name,
        skillId: textOf(body['skillId']) ?? null,
        designSystemId: textOf(body['designSystemId']) ?? null,
        metadata: {
          kind: 'prototype',
          baseDir: found.folder,
          importedFrom: 'folder',
          entryFile,
          ...(admission.fromTrustedPicker && { fromTrustedPicker: true }),
        },
      };
      response.json({ ...insertImported(project, `Imported from ${name}`, entryFile), entryFile });
    } catch (error) {
      sendApiError(response, 400, 'BAD_REQUEST', failureText(error));
    }
  });

  /** All of it or nothing: the project, its first conversation and the page it opens with. */
  function insertImported(
    imported: Omit<NewProject, 'createdAt' | 'updatedAt'>,
    title: string,
    entryFile: string | null,
  ) {
    // One reading of the clock serves both rows, so the project and its conversation have equal
    // times.
    const now = Date.now();
    const times = { createdAt: now, updatedAt: now };
    return db.transaction(() => {
      const project = projectStore.insertProject(db, { ...imported, ...times });
      const conversationId = ids.randomId();
      const conversation = { id: conversationId, projectId: project.id, title, ...times };
      context.conversations.insertConversation(db, conversation);
      // A folder may have no entry page; the project is then created without tabs.
      if (entryFile) context.projectFiles.setTabs(db, project.id, [entryFile], entryFile);
      return { project, conversationId };
    });
  }
}
