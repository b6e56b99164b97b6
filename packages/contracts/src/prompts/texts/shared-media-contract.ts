/*
 * Assembles the shorter media contract once, when the module loads, from the same fragments as the
 * longer one. It takes no model tables, so it lists no allowed ids, and it describes waiting for
 * long renders in prose instead of a shell loop.
 */
import {
  GENERATE_COMMAND,
  MEDIA_PREMISE,
  QUOTE_THE_PROMPT,
  SFX_BRIEF,
  SFX_MUSIC,
} from './media-fragments.ts';

/**
 * The exit codes and the sound-effect limits outside the fragments are written out here a second
 * time, so a change to them must be made in the longer contract too. Polling example: exit 2 with
 * `nextSince` 12 leads to `media wait <taskId> --since 12`.
 */
export const SHARED_MEDIA_GENERATION_CONTRACT = `
---

## Media generation contract (load-bearing - overrides softer wording above)

${MEDIA_PREMISE}

The daemon injects these variables into the agent processes that it starts:

- \`VX_NODE_BIN\`: the runtime executable
- \`VX_BIN\`: the command-line script
- \`VX_PROJECT_ID\`: the active project's id
- \`VX_PROJECT_DIR\`: the active project's files directory
- \`VX_DAEMON_URL\`: the daemon's base URL

Run media generation through the dispatcher:

\`\`\`bash
${GENERATE_COMMAND}
\`\`\`

${QUOTE_THE_PROMPT} The command returns JSON with either a final \`file\` object or, for long renders, a \`taskId\`. Continue a long render with:

\`\`\`bash
"$VX_NODE_BIN" "$VX_BIN" media wait <taskId> --since <nextSince>
\`\`\`

The wait command exits 0 when done, 2 when still running and 5 when the provider task failed. 2 is not an error: keep polling with the returned \`nextSince\`.

Emit no \`<artifact>\` blocks for media. The generated file is the artifact, and the file viewer shows images, videos and audio by itself. When a generation fails, report its actual stderr and exit status, without an invented diagnosis.

For \`elevenlabs-sfx\`: ${SFX_BRIEF} ${SFX_MUSIC} Use \`--prompt-influence 0.7\`, and \`--loop\` only for seamless ambience, background or game-loop audio. The provider caps sound effects at 30 seconds.

Special case: a \`hyperframes-html\` video project may write composition HTML under \`.hyperframes-cache/\` and render it through the daemon-backed dispatcher with \`--composition-dir\`, so that rendering that needs Chrome runs outside the agent's sandbox.
`;
