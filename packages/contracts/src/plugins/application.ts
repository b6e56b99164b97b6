import { z } from 'zod';
import {
  InputFieldSchema,
  McpServerSpecSchema,
  PluginConnectorRefSchema,
  PluginPipelineSchema,
  Provenance,
  TaskKindSchema,
  Texts,
} from './building-blocks.ts';
import { GenUISurfaceSpecSchema } from './surfaces.ts';

// Records that the system builds are strict about their fields: unknown ones are dropped.

const RegistryItem = { id: z.string(), label: z.string() };

/** One piece of context that an applied plugin brings, shown to the user as a chip. */
export const ContextItemSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('skill'), ...RegistryItem }),
  z.object({
    kind: z.literal('design-system'),
    ...RegistryItem,
    primary: z.boolean().optional(),
  }),
  z.object({ kind: z.literal('craft'), ...RegistryItem }),
  z.object({
    kind: z.literal('asset'),
    path: z.string(),
    label: z.string(),
    mime: z.string().optional(),
  }),
  z.object({
    kind: z.literal('mcp'),
    name: z.string(),
    label: z.string(),
    command: z.string().optional(),
  }),
  z.object({ kind: z.literal('claude-plugin'), ...RegistryItem }),
  z.object({ kind: z.literal('atom'), ...RegistryItem }),
  z.object({ kind: z.literal('plugin'), ...RegistryItem }),
]);
export type ContextItem = z.infer<typeof ContextItemSchema>;

export const ResolvedContextSchema = z.object({
  items: z.array(ContextItemSchema),
  promptFragments: z.record(z.string(), z.string()).optional(),
  /** The atoms that the plugin asked for, whether or not its pipeline names them. */
  atoms: Texts.optional(),
});
export type ResolvedContext = z.infer<typeof ResolvedContextSchema>;

/** A file to stage: `path` inside the project, `src` inside the plugin. */
export const PluginAssetRefSchema = z.object({
  path: z.string(),
  src: z.string(),
  mime: z.string().optional(),
  stageAt: z.enum(['project-create', 'run-start']).default('run-start'),
});
export type PluginAssetRef = z.infer<typeof PluginAssetRefSchema>;

export const InputFieldSpecSchema = InputFieldSchema;

export const PluginConnectorBindingSchema = PluginConnectorRefSchema.extend({
  /** Display name of the connected account. */
  accountLabel: z.string().optional(),
  status: z.enum(['connected', 'pending', 'unavailable']),
});
export type PluginConnectorBinding = z.infer<typeof PluginConnectorBindingSchema>;

/** What one application of a plugin froze; apart from `status` it never changes once stored. */
export const AppliedPluginSnapshotSchema = z.object({
  /** Empty until the snapshot is stored. */
  snapshotId: z.string(),
  pluginId: z.string(),
  pluginSpecVersion: z.string().optional(),
  pluginVersion: z.string(),
  /** Equal digests mean an equal application. */
  manifestSourceDigest: z.string(),
  ...Provenance,
  inputs: z.record(z.string(), z.union([z.string(), z.number(), z.boolean()])),
  resolvedContext: ResolvedContextSchema,
  capabilitiesGranted: Texts,
  capabilitiesRequired: Texts,
  assetsStaged: z.array(PluginAssetRefSchema),
  taskKind: TaskKindSchema,
  /** Milliseconds since the epoch. */
  appliedAt: z.number(),
  connectorsRequired: z.array(PluginConnectorRefSchema),
  connectorsResolved: z.array(PluginConnectorBindingSchema),
  mcpServers: z.array(McpServerSpecSchema),
  pipeline: PluginPipelineSchema.optional(),
  genuiSurfaces: z.array(GenUISurfaceSpecSchema).optional(),
  pluginTitle: z.string().optional(),
  pluginDescription: z.string().optional(),
  query: z.string().optional(),
  /** "stale": the plugin's manifest has changed since; no new run reuses the snapshot. */
  status: z.enum(['fresh', 'stale']).default('fresh'),
});
export type AppliedPluginSnapshot = z.infer<typeof AppliedPluginSnapshotSchema>;

/** What applying a plugin changes in the project's metadata. */
export const PluginProjectMetadataPatchSchema = z.looseObject({
  name: z.string().optional(),
  skillId: z.string().optional(),
  designSystemId: z.string().optional(),
  craftRequires: Texts.optional(),
  taskKind: TaskKindSchema.optional(),
});
export type PluginProjectMetadataPatch = z.infer<typeof PluginProjectMetadataPatchSchema>;

export const ApplyResultSchema = z.object({
  /** The example prompt in the locale of the request; empty when there is none. */
  query: z.string(),
  contextItems: z.array(ContextItemSchema),
  inputs: z.array(InputFieldSpecSchema),
  assets: z.array(PluginAssetRefSchema),
  mcpServers: z.array(McpServerSpecSchema),
  pipeline: PluginPipelineSchema.optional(),
  genuiSurfaces: z.array(GenUISurfaceSpecSchema).optional(),
  projectMetadata: PluginProjectMetadataPatchSchema,
  /** A shipped plugin counts as trusted. */
  trust: z.enum(['trusted', 'restricted']),
  capabilitiesGranted: Texts,
  capabilitiesRequired: Texts,
  appliedPlugin: AppliedPluginSnapshotSchema,
});
export type ApplyResult = z.infer<typeof ApplyResultSchema>;
