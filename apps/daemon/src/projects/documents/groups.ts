/*
 * Gathers the document functions that other code takes as groups; the preview module is imported
 * only through onDemand, while the lint and manifest functions load together with this module.
 */
import { onDemand } from '@vantrel/platform/on-demand';
import { validateArtifactManifestInput } from '../files/manifests.ts';
import { lintArtifact } from './lint/lint-artifact.ts';
import { renderFindingsForAgent } from './lint/render-findings.ts';

export const documents = {
  buildDocumentPreview: onDemand(
    async () => (await import('./preview/document-preview.ts')).buildDocumentPreview,
  ),
};

/** What the context's group `artifacts` takes from here. */
export const artifactChecks = {
  lintArtifact,
  renderFindingsForAgent,
  validateArtifactManifestInput,
};
