import { z } from 'zod';
import { NonEmptyText, Texts } from './building-blocks.ts';
import { SURFACE_PERSIST_TIERS, SURFACE_TIMEOUT_ACTIONS } from './vocabulary.ts';

/** A question that a plugin may put to the user during a run. */
export const GenUISurfaceSpecSchema = z.looseObject({
  id: NonEmptyText,
  kind: z.enum(['form', 'choice', 'confirmation', 'oauth-prompt']),
  persist: z.enum(SURFACE_PERSIST_TIERS),
  /** With a stage: raised when that stage first starts. Without: when the pipeline starts. */
  trigger: z
    .looseObject({ stageId: z.string().optional(), atom: z.string().optional() })
    .optional(),
  /** JSON Schema of the expected answer. */
  schema: z.record(z.string(), z.unknown()).optional(),
  prompt: z.string().optional(),
  capabilitiesRequired: Texts.optional(),
  /** Milliseconds to wait for an answer. */
  timeout: z.int().positive().optional(),
  onTimeout: z.enum(SURFACE_TIMEOUT_ACTIONS).optional(),
  default: z.unknown().optional(),
  oauth: z
    .looseObject({
      route: z.enum(['connector', 'mcp', 'plugin']),
      connectorId: z.string().optional(),
      mcpServerId: z.string().optional(),
    })
    .optional(),
  /** The plugin's own renderer: a module inside the plugin and the export to mount. */
  component: z
    .looseObject({
      path: NonEmptyText,
      export: z.string().optional(),
      sandbox: z.enum(['iframe', 'react']).optional(),
    })
    .optional(),
});
export type GenUISurfaceSpec = z.infer<typeof GenUISurfaceSpecSchema>;
