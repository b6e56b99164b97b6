/** What the media contracts of both prompt variants say alike. */

export const MEDIA_PREMISE =
  "This project is a non-web surface: image, video or audio. The skill's workflow and the project metadata say what to make; one shell command, run through `VX_NODE_BIN` and `VX_BIN`, is how the bytes are made. Media bytes never go inside `<artifact>` tags and are never written by hand. Always use the dispatcher.";

/**
 * Carries no code fence, because both contracts supply their own. Each doubled backslash prints as
 * one, which continues the shell line; the last flag has none, so the command ends there.
 */
export const GENERATE_COMMAND = `"$VX_NODE_BIN" "$VX_BIN" media generate \\
  --project "$VX_PROJECT_ID" \\
  --surface <image|video|audio> \\
  --model <model-id> \\
  --output <filename> \\
  --prompt "<full prompt>" \\
  --aspect <1:1|16:9|9:16|4:3|3:4> \\
  --length <seconds> \\
  --duration <seconds> \\
  --prompt-influence <0-1> \\
  --loop \\
  --audio-kind <music|speech|sfx> \\
  --voice <provider-voice-id> \\
  --language <lang>`;

/**
 * Kept to one paragraph without a final line break: the shared contract continues with another
 * sentence right behind it.
 */
export const QUOTE_THE_PROMPT =
  'Always quote the prompt value, or use the equivalent safe quoting of your shell. Never splice an unquoted user string into the command line.';

/**
 * Starts in lower case because both contracts put it directly after a model id and a colon.
 */
export const SFX_BRIEF =
  'leave `--voice` out; the sound description goes into `--prompt`. Keep it under 450 characters, aiming at 180 to 320, and describe the audible event: source or action, materials, intensity, space, timing, tail or decay, and what to avoid.';

/**
 * Set mid-paragraph in both contracts, so it has to remain a full sentence on one line.
 */
export const SFX_MUSIC =
  'Turn a music-like request into a short loop or texture, not a song: "Warm lo-fi texture, vinyl crackle, one soft muffled kick every second, no melody, seamless loop."';
