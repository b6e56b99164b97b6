import { z } from 'zod';
import { MARKETPLACE_TRUSTS, PLUGIN_SOURCE_KINDS, TASK_KINDS, TRUST_TIERS } from './vocabulary.ts';

// Records that plugin authors write are loose: fields unknown here survive parsing.

export const NonEmptyText = z.string().min(1);
export const Texts = z.array(z.string());

export const VantrelSpecVersionSchema = NonEmptyText;
export const TaskKindSchema = z.enum(TASK_KINDS);
export const PluginSourceKindSchema = z.enum(PLUGIN_SOURCE_KINDS);
export const TrustTierSchema = z.enum(TRUST_TIERS);
export const MarketplaceTrustSchema = z.enum(MARKETPLACE_TRUSTS);

/** Where a plugin came from, as far as its installation found out. */
export const Provenance = {
  sourceMarketplaceId: z.string().optional(),
  sourceMarketplaceEntryName: z.string().optional(),
  sourceMarketplaceEntryVersion: z.string().optional(),
  marketplaceTrust: MarketplaceTrustSchema.optional(),
  resolvedSource: z.string().optional(),
  resolvedRef: z.string().optional(),
  archiveIntegrity: z.string().optional(),
  /** The ref that the user asked for. */
  pinnedRef: z.string().optional(),
};

/** Names something by its id in a registry or by its path inside the plugin. */
export const ReferenceSchema = z.looseObject({
  ref: z.string().optional(),
  path: z.string().optional(),
});
export type Reference = z.infer<typeof ReferenceSchema>;

export const RefPathSchema = z.looseObject({ path: NonEmptyText });
export type RefPath = z.infer<typeof RefPathSchema>;

/** An MCP server, given by a command line or by an address. */
export const McpServerSpecSchema = z.looseObject({
  name: NonEmptyText,
  command: z.string().optional(),
  args: Texts.optional(),
  env: z.record(z.string(), z.string()).optional(),
  url: z.string().optional(),
});
export type McpServerSpec = z.infer<typeof McpServerSpecSchema>;

export const InputFieldSchema = z.looseObject({
  name: NonEmptyText,
  label: z.string().optional(),
  type: z.enum(['string', 'text', 'select', 'number', 'boolean', 'file']).optional(),
  required: z.boolean().optional(),
  /** The choices of a "select". */
  options: Texts.optional(),
  placeholder: z.string().optional(),
  default: z.unknown().optional(),
});
export type InputField = z.infer<typeof InputFieldSchema>;

export const LocalizedTextSchema = z
  .record(z.string(), z.string())
  .refine((texts) => Object.keys(texts).length > 0, {
    message: 'Localized text must include at least one locale.',
  });

export const PipelineStageSchema = z.looseObject({
  id: NonEmptyText,
  atoms: Texts,
  /** Repeats until the condition in `until` holds. */
  repeat: z.boolean().optional(),
  until: z.string().optional(),
  onFailure: z.enum(['abort', 'skip', 'retry']).optional(),
});
export type PipelineStage = z.infer<typeof PipelineStageSchema>;

export const PluginPipelineSchema = z.looseObject({ stages: z.array(PipelineStageSchema) });
export type PluginPipeline = z.infer<typeof PluginPipelineSchema>;

export const PluginConnectorRefSchema = z.looseObject({
  id: NonEmptyText,
  /** The connector's tools that the plugin uses. */
  tools: Texts.default(() => []),
  required: z.boolean().optional(),
});
export type PluginConnectorRef = z.infer<typeof PluginConnectorRefSchema>;
