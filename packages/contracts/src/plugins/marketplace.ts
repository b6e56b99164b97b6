/*
 * Describes a catalogue of plugins: a manifest holds entries, and an entry may list its published
 * versions. Entries and versions share the fields in Release, so a notice or a withdrawal can be
 * given at either level. The objects are loose and keep fields that they don't know. Parsing
 * checks each level by itself and doesn't merge a version with its entry.
 */
import { z } from 'zod';
import { NonEmptyText, Texts, VantrelSpecVersionSchema } from './building-blocks.ts';
import { VANTREL_PLUGIN_SPEC_VERSION } from './vocabulary.ts';

/**
 * All of it is optional. `integrity` and `manifestDigest` may also stand directly on the release,
 * and parsing doesn't compare the two places.
 */
export const MarketplaceEntryDistSchema = z.looseObject({
  type: z.string().optional(),
  archive: z.string().optional(),
  integrity: z.string().optional(),
  manifestDigest: z.string().optional(),
});
export type MarketplaceEntryDist = z.infer<typeof MarketplaceEntryDistSchema>;

/** What an entry and each of its published versions both may say. */
const Release = {
  ref: z.string().optional(),
  dist: MarketplaceEntryDistSchema.optional(),
  integrity: z.string().optional(),
  manifestDigest: z.string().optional(),
  /** A text is the notice to show. */
  deprecated: z.union([z.boolean(), z.string()]).optional(),
  /** Withdrawn: must not be installed. */
  yanked: z.boolean().optional(),
  yankedAt: z.string().optional(),
  yankReason: z.string().optional(),
};

/** A published version; its own fields win over those of its entry. */
export const MarketplacePluginVersionSchema = z.looseObject({
  version: NonEmptyText,
  source: NonEmptyText.optional(),
  ...Release,
});
/**
 * A field that the version omits stays undefined after parsing. Code that reads a version has to
 * turn to the entry itself, for example for `source`.
 */
export type MarketplacePluginVersion = z.infer<typeof MarketplacePluginVersionSchema>;

/**
 * `source` is required here, unlike in a version, so there is always one to fall back on. Tags are
 * not checked against `versions`: one may name a version that isn't listed.
 */
export const MarketplacePluginEntrySchema = z.looseObject({
  name: NonEmptyText,
  source: NonEmptyText,
  version: NonEmptyText,
  ...Release,
  versions: z.array(MarketplacePluginVersionSchema).optional(),
  /** Versions by tag, such as "latest". */
  distTags: z.record(z.string(), z.string()).optional(),
  publisher: z
    .looseObject({
      id: z.string().optional(),
      github: z.string().optional(),
      url: z.string().optional(),
    })
    .optional(),
  homepage: z.string().optional(),
  license: z.string().optional(),
  capabilitiesSummary: Texts.optional(),
  tags: Texts.optional(),
  title: z.string().optional(),
  description: z.string().optional(),
  icon: z.string().optional(),
});
export type MarketplacePluginEntry = z.infer<typeof MarketplacePluginEntrySchema>;

/** The catalogue file `vantrel-marketplace.json`. */
export const MarketplaceManifestSchema = z.looseObject({
  $schema: z.string().optional(),
  specVersion: VantrelSpecVersionSchema.default(VANTREL_PLUGIN_SPEC_VERSION),
  name: NonEmptyText,
  version: NonEmptyText,
  owner: z.looseObject({ name: z.string().optional(), url: z.string().optional() }).optional(),
  metadata: z
    .looseObject({ description: z.string().optional(), version: z.string().optional() })
    .optional(),
  plugins: z.array(MarketplacePluginEntrySchema),
});
/**
 * `specVersion` is always present in this type, since parsing fills it in when the file leaves it
 * out. The default doesn't replace null, which is refused.
 */
export type MarketplaceManifest = z.infer<typeof MarketplaceManifestSchema>;
