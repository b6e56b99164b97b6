/*
 * Describes the manifest that a plugin's author writes and derives its type from the schema.
 * Smaller schemas for preview, use case and context are nested in the `vx` section, which the
 * top-level schema includes as an optional part. Objects are loose at every level, so unknown
 * fields survive parsing, while a known field of the wrong type fails the whole manifest. Only
 * `name` and `version` are required at the top.
 */
import { z } from 'zod';
import {
  InputFieldSchema,
  LocalizedTextSchema,
  McpServerSpecSchema,
  NonEmptyText,
  PluginConnectorRefSchema,
  PluginPipelineSchema,
  ReferenceSchema,
  RefPathSchema,
  TaskKindSchema,
  Texts,
  VantrelSpecVersionSchema,
} from './building-blocks.ts';
import { GenUISurfaceSpecSchema } from './surfaces.ts';
import { PLUGIN_KINDS } from './vocabulary.ts';

/**
 * Every field may be missing, so an empty object is a valid preview. The paths are plain strings
 * here; nothing checks that they lead to a file.
 */
const PreviewSchema = z.looseObject({
  type: z.string().optional(),
  entry: z.string().optional(),
  poster: z.string().optional(),
  video: z.string().optional(),
  gif: z.string().optional(),
});

/**
 * The query is one text or a map by locale. An empty string passes, but an empty map is refused.
 */
const UseCaseSchema = z.looseObject({
  /** The example prompt that the plugin suggests. */
  query: z.union([z.string(), LocalizedTextSchema]).optional(),
  exampleOutputs: z
    .array(z.looseObject({ path: z.string(), title: z.string().optional() }))
    .optional(),
});

/** What the plugin brings into a run. */
const ManifestContextSchema = z.looseObject({
  skills: z.array(ReferenceSchema).optional(),
  /** Without a `ref` the project's active design system is meant. */
  designSystem: z
    .union([
      ReferenceSchema,
      z.looseObject({ ref: z.string().optional(), primary: z.boolean().optional() }),
    ])
    .optional(),
  craft: Texts.optional(),
  assets: Texts.optional(),
  claudePlugins: z.array(ReferenceSchema).optional(),
  mcp: z.array(McpServerSpecSchema).optional(),
  atoms: Texts.optional(),
});

/**
 * Fields may be left out but not set to null: `kind: null` fails. Parsing checks the shape only,
 * so an id used in a stage or in the context may still name something that doesn't exist. Required
 * and optional connectors share one schema, and both come out with a `tools` list even if the
 * author wrote none.
 */
const VxSchema = z.looseObject({
  kind: z.enum(PLUGIN_KINDS).optional(),
  taskKind: TaskKindSchema.optional(),
  mode: z.string().optional(),
  platform: z.string().optional(),
  scenario: z.string().optional(),
  engineRequirements: z.looseObject({ vx: z.string().optional() }).optional(),
  preview: PreviewSchema.optional(),
  useCase: UseCaseSchema.optional(),
  context: ManifestContextSchema.optional(),
  pipeline: PluginPipelineSchema.optional(),
  genui: z.looseObject({ surfaces: z.array(GenUISurfaceSpecSchema).optional() }).optional(),
  connectors: z
    .looseObject({
      required: z.array(PluginConnectorRefSchema).optional(),
      optional: z.array(PluginConnectorRefSchema).optional(),
    })
    .optional(),
  inputs: z.array(InputFieldSchema).optional(),
  /** Declared beyond those that the content implies. */
  capabilities: Texts.optional(),
});

/** The file `vantrel.json` at the root of a plugin's folder. */
export const PluginManifestSchema = z.looseObject({
  $schema: z.string().optional(),
  specVersion: VantrelSpecVersionSchema.optional(),
  /** The plugin's id. */
  name: NonEmptyText.regex(/^[a-z0-9][a-z0-9._-]*$/),
  title: z.string().optional(),
  version: NonEmptyText,
  description: z.string().optional(),
  author: z.looseObject({ name: z.string().optional(), url: z.string().optional() }).optional(),
  license: z.string().optional(),
  homepage: z.string().optional(),
  icon: z.string().optional(),
  tags: Texts.optional(),
  /** Files of other plugin formats in the same folder. */
  compat: z
    .looseObject({
      agentSkills: z.array(RefPathSchema).optional(),
      claudePlugins: z.array(RefPathSchema).optional(),
    })
    .optional(),
  vx: VxSchema.optional(),
});
/**
 * The type after parsing, with defaults applied: a connector's `tools` is always a list here,
 * though the file may omit it. Raw JSON should go through the schema before it is used as this
 * type.
 */
export type PluginManifest = z.infer<typeof PluginManifestSchema>;
