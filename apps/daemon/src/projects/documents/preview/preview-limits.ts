const MIB = 1024 * 1024;

export const MAX_COMPRESSED_PREVIEW_BYTES = 10 * MIB;
/** Of all parts of an office document together. */
export const MAX_UNCOMPRESSED_PREVIEW_BYTES = 50 * MIB;
export const MAX_XML_ENTRY_BYTES = 5 * MIB;

/** A refusal that tells the route which status to answer. */
export class PreviewHttpError extends Error {
  readonly statusCode: 413 | 415;

  constructor(statusCode: 413 | 415, message: string) {
    super(message);
    this.name = 'PreviewHttpError';
    this.statusCode = statusCode;
  }
}

export function tooLargeError(): PreviewHttpError {
  return new PreviewHttpError(413, 'document too large to preview');
}

export function assertPreviewInputSize(bytes: Uint8Array): void {
  if (bytes.byteLength > MAX_COMPRESSED_PREVIEW_BYTES) throw tooLargeError();
}
