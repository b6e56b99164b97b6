import { z } from 'zod';
import {
  NonEmptyText,
  PluginSourceKindSchema,
  Provenance,
  Texts,
  TrustTierSchema,
} from './building-blocks.ts';
import { PluginManifestSchema } from './manifest.ts';

export const InstalledPluginRecordSchema = z.object({
  /** The manifest's name in lower case. */
  id: NonEmptyText,
  title: z.string(),
  version: z.string(),
  sourceKind: PluginSourceKindSchema,
  /** What the user asked to install from; `resolvedSource` is what was fetched. */
  source: z.string(),
  sourceDigest: z.string().optional(),
  ...Provenance,
  manifestDigest: z.string().optional(),
  trust: TrustTierSchema,
  capabilitiesGranted: Texts,
  manifest: PluginManifestSchema,
  fsPath: z.string(),
  /** Milliseconds since the epoch, as is `updatedAt`. */
  installedAt: z.number(),
  updatedAt: z.number(),
});
export type InstalledPluginRecord = z.infer<typeof InstalledPluginRecordSchema>;

export const InstalledPluginListResponseSchema = z.object({
  plugins: z.array(InstalledPluginRecordSchema),
});

export const PluginInstallSourceSchema = z.object({
  source: NonEmptyText,
  ref: z.string().optional(),
});

export const PluginInstallOutcomeSchema = z.object({
  ok: z.boolean(),
  plugin: InstalledPluginRecordSchema.nullish(),
  warnings: Texts,
  message: z.string().optional(),
  /** The installer's progress lines. */
  log: Texts,
});
export type PluginInstallOutcome = z.infer<typeof PluginInstallOutcomeSchema>;

export const ProjectPluginFolderInstallRequestSchema = z.object({ path: NonEmptyText });
