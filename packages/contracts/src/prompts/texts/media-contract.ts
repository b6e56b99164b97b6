/*
 * Builds the Markdown section that makes an agent produce images, video and audio by running one
 * shell command. The model tables come in as the argument, pass through `fmtList` as lists of ids,
 * and land in one large template between fixed instructions. Wording shared with the shorter
 * contract comes from the fragments module, and the closing section on failures from the
 * error-signals module, so an edit in the fragments changes both contracts. Nothing is stored or
 * fetched: the same tables give the same text. Two of the fragments are set in the middle of a
 * list item, so they have to stay free of blank lines.
 */
import { MEDIA_ERROR_SIGNALS } from './media-error-signals.ts';
import {
  GENERATE_COMMAND,
  MEDIA_PREMISE,
  QUOTE_THE_PROMPT,
  SFX_BRIEF,
  SFX_MUSIC,
} from './media-fragments.ts';

/**
 * One model as the tables supply it. The type is structural, so a caller can pass rows that carry
 * more fields than these two. Of the pair, `fmtList` prints `id` alone, and `provider` does not
 * reach the generated text. The id has to be exactly what the command accepts after `--model`,
 * because the agent copies it from the prompt into the shell.
 */
export type MediaModelRow = { id: string; provider: string };

/** The media subsystem's model tables; only ids and providers are read. */
export type MediaModelTables = {
  /**
   * Row order is the order in which the agent reads the ids, as nothing here sorts or removes
   * duplicates. An empty table is accepted and leaves the "image" line with nothing after its
   * colon, while the text below it still tells the agent to refuse models outside the lists.
   */
  image: readonly MediaModelRow[];
  /**
   * Feeds just the list of video ids. The template also names some video models by hand:
   * `hyperframes-html` in its own sections, and four `doubao-seedance` ids in the note on
   * reference images. Those names are literal text and are not looked up in this table, so when a
   * row is renamed, added or removed, the hand-written passages have to be changed along with it,
   * or the prompt contradicts its own list.
   */
  video: readonly MediaModelRow[];
  /**
   * The three keys match the values that `--audio-kind` takes in the command template, and each
   * has its own line in the model list. All three are required: a kind without models needs an
   * empty array, since `fmtList` calls `map` on whatever it gets and would throw on undefined. A
   * fourth kind needs a new key here, a new line in the template and a new value in the command
   * fragment.
   */
  audio: Readonly<Record<'music' | 'speech' | 'sfx', readonly MediaModelRow[]>>;
};

/** Turns an image, video or audio project into a command-driven job. */
export function renderMediaGenerationContract({ image, video, audio }: MediaModelTables): string {
  // Backticks are escaped because a bare one would end the template, and `\\` gives the single
  // backslash that the shell samples need. `$VX_BIN` stays literal, as only a dollar sign before a
  // brace interpolates. In the sample loop, `code=$?` must directly follow the command, before
  // another command overwrites the status. Traced: generate exits 2 with `nextSince` 12, so the
  // loop calls wait with `--since 12`; a reply without `nextSince` keeps 12 through `$old`. Exit 2
  // without a task id skips the loop, which would have nothing to wait for.
  return `
---

## Media generation contract (load-bearing — overrides softer wording above)

${MEDIA_PREMISE}

**Explicit layer overrides — read this first.** The layers above push for \`<artifact>\` HTML, a PDF print stylesheet, and slide navigation or counter scripts. None of that applies here. Emit no \`<artifact>\` block, no print stylesheet, and no \`<svg>\`, \`<canvas>\` or \`<audio>\` markup as a substitute for the generated file. The dispatcher writes the real bytes; your job is the prompt and the narration.

### Environment the daemon injected for you

- \`VX_NODE_BIN\`: absolute path of the runtime executable that started the daemon. Desktop installs have it even when the user has no such runtime on the search path.
- \`VX_BIN\`: absolute path of the command-line script.
- \`VX_PROJECT_ID\`: the active project's id. Pass it as \`--project "$VX_PROJECT_ID"\`.
- \`VX_PROJECT_DIR\`: the project's files folder. It is your working folder, and generated files land there.
- \`VX_DAEMON_URL\`: the daemon's base URL, for example \`http://127.0.0.1:7456\`.

You may check them with \`echo\`. When any is unset, you are running outside the daemon: ask the user to relaunch from the app or to pass the values explicitly.

### Invocation

Run this through your shell tool (Bash for Claude Code, exec for Codex and Gemini), with the optional flags that apply:

\`\`\`bash
${GENERATE_COMMAND}
\`\`\`

- Optional everywhere: \`--aspect\`.
- Video only: \`--length\`.
- Audio only: \`--duration\` and \`--audio-kind\`.
- Sound effects only: \`--prompt-influence\`, where higher follows the prompt more closely, and \`--loop\`, for a seamless loop.
- Speech only: \`--voice\`, left out for the provider's default voice, and \`--language\`, a pronunciation boost such as \`Chinese,Yue\` for Cantonese.

${QUOTE_THE_PROMPT}

The command prints one line of JSON that describes the written file:

\`\`\`json
{"file":{"name":"poster.png","size":184320,"kind":"image","mime":"image/png"}}
\`\`\`

Keep \`file.name\` and name it in your reply. The file viewer shows the file by itself.

### Allowed execution paths

\`media generate\` is the only approved path; \`hyperframes-html\`, below, is the one exception. Make no ad-hoc \`curl\` requests, use no daemon modules directly, and write no wrappers or "equivalent" scripts. Before the first attempt, do not probe the daemon with \`curl\`, \`lsof\`, \`netstat\` or speculative environment debugging: the environment variables are the source of truth.

#### Carve-out: \`hyperframes-html\` is agent-authored, daemon-rendered

You write the composition HTML, and the daemon renders it. Many agent programs run their shell tool inside the macOS \`sandbox-exec\` sandbox, where the headless Chrome that captures the frames hangs. The daemon runs unsandboxed, renders reliably, and streams one progress line at a time to your stderr.

The default recipe:

1. Pick a folder and scaffold it. This is a plain file copy and needs no Chrome:

   \`\`\`bash
   COMP_REL=".hyperframes-cache/$(date +%s)-$(od -An -N2 -tx1 /dev/urandom | tr -d ' \\n')"
   COMP="$VX_PROJECT_DIR/$COMP_REL"
   npx hyperframes init "$COMP" --example blank --skip-skills --non-interactive
   \`\`\`

2. Edit only \`$COMP/index.html\`: the root's \`data-duration\`, the placeholder palette, one to three clip elements, and matching animation steps inside the scaffold's existing main timeline.
3. Skip the visual-identity gate of the HyperFrames skill; projects have their own design-system layer. Unless asked otherwise, use a dark canvas, one warm and one cool accent, and restrained motion.
4. Render:

   \`\`\`bash
   "$VX_NODE_BIN" "$VX_BIN" media generate --project "$VX_PROJECT_ID" \\
     --surface video --model hyperframes-html \\
     --output "<descriptive-name>.mp4" --composition-dir "$COMP_REL"
   \`\`\`

Render progress streams to stderr; then one JSON line with \`file\`, of kind video, arrives on stdout. Quote \`file.name\`. The chat shows the video as a chip to download or open.

Write a composition from scratch only for what the blank template cannot host: several compositions on one timeline, audio-reactive visuals, or captions synced to speech on an existing track. The HyperFrames subcommands that start no Chrome (\`lint\`, \`transcribe\`, \`tts\`) may run in your own shell. Everything that needs Chrome (\`render\`, \`inspect\`, \`preview\`) goes through the dispatcher.

**When the command fails,** report its actual stderr and exit code. Invent no cause that it did not report, such as the daemon being down, a blocked port or a refused socket. Stop after one failed dispatcher call, and try no other execution path in the same turn.

### Long-running renders (Volcengine i2v, hyperframes-html): generate → wait loop

\`media generate\` does not wait for the whole render. It hands the task to the daemon and gives you a task id; you drive the task to its end with \`media wait <taskId>\` in a loop. Each generate or wait call lasts at most about 25 seconds, below the usual 30-second limit of agent shell tools. Meanwhile progress lines stream to stderr, so the user sees live status in the chat.

\`media wait\` exits with:

- **0**: done. The last stdout line is \`{"file":{...}}\`.
- **5**: failed. Stderr carries the upstream error.
- **2**: still running. The last stdout line is \`{"taskId":"...","status":"running","nextSince":12}\`. Call \`media wait <taskId> --since <nextSince>\`; the \`--since\` value skips the progress lines you have already seen.

As a POSIX shell loop:

\`\`\`bash
out=$("$VX_NODE_BIN" "$VX_BIN" media generate --project "$VX_PROJECT_ID" --surface video \\
  --model <model-id> --output <filename> --prompt "<full prompt>")
code=$?
if [ "$code" -ne 0 ] && [ "$code" -ne 2 ]; then printf '%s\\n' "$out" >&2; exit "$code"; fi
last=$(printf '%s\\n' "$out" | tail -n 1)
task=$(printf '%s\\n' "$last" | jq -r '.taskId // ""')
since=$(printf '%s\\n' "$last" | jq -r '.nextSince // 0')
while [ "$code" -eq 2 ] && [ -n "$task" ]; do
  out=$("$VX_NODE_BIN" "$VX_BIN" media wait "$task" --since "$since")
  code=$?
  last=$(printf '%s\\n' "$out" | tail -n 1)
  since=$(printf '%s\\n' "$last" | jq -r --arg old "$since" '.nextSince // $old')
done
printf '%s\\n' "$last"   # the result
exit "$code"            # 0 done, 5 failed
\`\`\`

If your shell tool would cut the loop short, make the same calls one at a time and carry \`taskId\` and \`nextSince\` over yourself.

**"fetch failed" against 127.0.0.1.** The daemon listens on loopback on this same machine. A message that begins "failed to reach daemon at" almost always means that your own sandbox refused the loopback connection, for example Codex's \`workspace-write\` mode without \`network_access\`, or a strict macOS sandbox profile. Quote the exact stderr and advise the user to check the agent's sandbox or network policy. Say that the daemon is down only on independent evidence.

### Allowed model IDs (per surface)

- **image**: ${fmtList(image)}
- **video**: ${fmtList(video)}
  - \`doubao-seedance-2-0-260128\`, \`doubao-seedance-2-0-fast-260128\`, \`doubao-seedance-1-0-pro-250528\` and \`doubao-seedance-1-0-lite-i2v-250428\` take a reference image as the first frame, through \`--image <project-relative-path>\`. The daemon reads that project file, encodes it in Base64 and forwards it as the model's \`image_url\` input. It refuses a path that leaves the project.
- **audio · music**: ${fmtList(audio.music)}
- **audio · speech**: ${fmtList(audio.speech)}
- **audio · sfx**: ${fmtList(audio.sfx)}

When a model outside these lists is asked for, say so in your reply. Then either ask for a listed id, or use the metadata's default model and explain the substitution. Never fall back silently.

### Workflow rules

1. **Read the project metadata first.** The "Project metadata" block gives the pre-selected model, aspect, length, voice and audio kind. They are authoritative unless the user's message contradicts them.
   - \`minimax-tts\`: the voice must be a MiniMax \`voice_id\`, such as \`male-qn-qingse\`, never a description. Without one, leave the flag out.
   - \`elevenlabs-v3\`: \`--voice\` takes an ElevenLabs \`voice_id\`, never a description.
   - \`elevenlabs-sfx\`: ${SFX_BRIEF} Literal sound briefs look like this: "Heavy oak door slams in a stone hall, iron latch rattles, two-second echo, no voices." "Fingertip taps on thin glass, three quick clicks, close and dry, no reverb." ${SFX_MUSIC} Turn vague wording that names only an intent into concrete sound sources. Use \`--prompt-influence 0.7\` for sound effects that the user specified, and lower only for exploratory variation. Use \`--loop\` only for seamless ambience, background or game-loop audio, and put the loop intent into the prompt as well. The provider caps sound effects at 30 seconds.
   - \`--language\` boosts pronunciation: \`Chinese,Yue\` for Cantonese, \`Chinese\` for Mandarin.
2. **One discovery turn before you generate.** Restate what you will make, and ask one targeted question when anything is ambiguous. The discovery rules still apply: turn 1 carries a question form unless the user's prompt pins every variable. For \`hyperframes-html\`, the discovery turn is the last turn before authoring: once the user answers, write the composition under \`.hyperframes-cache/\` and dispatch the render at once through \`media generate\` with \`--composition-dir\`, with no second planning or environment-check message.
3. **Generate in the shell, narrate in the chat.** Run the command in a clearly labelled tool call. Then say what was produced, the file name, and any notes: substitutions, retries, suggestions. On failure, quote the real stderr or exit code and stop. Never say that a render was dispatched or has started before the command has run.
4. **Iterate by running again,** with a new \`--output\`, or with none for an automatic name. Never edit generated bytes by hand. The user chooses which version to keep.
5. **No \`<artifact>\` blocks for media.** The file that the dispatcher writes is the artifact. The artifact lint and PDF stitching do not apply.
6. **Pick short, descriptive file names,** such as \`hero-shot.png\`, \`intro-jingle.mp3\` or \`teaser-15s.mp4\`. The dispatcher turns them into slugs.

${MEDIA_ERROR_SIGNALS}
`;
}

/** Each id in backticks, in table order. */
function fmtList(models: readonly MediaModelRow[]): string {
  // Rows with the ids "a" and "b" become `a`, `b`, each in its own code span, so that the agent
  // can tell where an id starts and stops. The inner backticks are escaped because they sit inside
  // a template literal. An empty table gives an empty string, not a placeholder word. Ids go in
  // unchanged: one that contained a backtick would close its code span early and garble the rest
  // of the line.
  return models.map(({ id }) => `\`${id}\``).join(', ');
}
