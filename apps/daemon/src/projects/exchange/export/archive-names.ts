/** A project's or folder's name as a file name that every system accepts; may be empty. */
export function sanitizeArchiveFilename(raw: string): string {
  const name = raw
    .replace(/[\\/:*?"<>|]/g, '_')
    .replace(/[\0-\x1f\x7f]/g, '')
    .replace(/\s+/g, '-')
    .replace(/^-+|-+$/g, '');
  return Array.from(name).slice(0, 80).join('');
}

/** Names a download in both forms: plain ASCII for old clients, and in full. */
export function attachmentDisposition(fileName: string): string {
  const ascii = fileName.replace(/[^\x20-\x7e]|"/gu, '_') || 'project.zip';
  return `attachment; filename="${ascii}"; filename*=UTF-8''${encodeURIComponent(fileName)}`;
}
