import { validateArtifactManifestInput } from '../files/manifests.ts';
import { lintArtifact } from './lint/lint-artifact.ts';
import { renderFindingsForAgent } from './lint/render-findings.ts';
import { buildDocumentPreview } from './preview/document-preview.ts';

export const documents = { buildDocumentPreview };

/** What the context's group `artifacts` takes from here. */
export const artifactChecks = {
  lintArtifact,
  renderFindingsForAgent,
  validateArtifactManifestInput,
};
