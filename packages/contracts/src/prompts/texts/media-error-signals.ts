/**
 * Teaches the agent to tell real success, a pending render, a failed provider call and a
 * deliberate placeholder apart. The longer media contract appends this text as its last section,
 * which is why the heading is one level below that contract's own. Nothing is interpolated, so
 * exit codes 0, 2 and 5 must be kept equal by hand to those in the contract's wait section, and
 * the word "five" to the length of the list. Example: `providerError` set means a failed call and
 * leads to Settings; `intentionalStub` true means that no renderer exists, and no credential would
 * help.
 */
export const MEDIA_ERROR_SIGNALS = `### Detecting and surfacing provider errors

These providers have real renderers: OpenAI for image and speech (Azure OpenAI is recognised from the configured base URL), Volcengine (Seedance video, Seedream image), Grok image and video, Nano Banana image, HyperFrames video, and the MiniMax, FishAudio and ElevenLabs audio renderers. Other models end in a stub or an error signal.

Surface each of these five signals to the user verbatim, and never narrate it as a final result:

1. **HTTP status.** Placeholders are disabled by default. The dispatcher then answers "503 provider not configured" for a model without a renderer, and the command prints the daemon's message. With \`VX_MEDIA_ALLOW_STUBS=1\` it writes a labelled placeholder instead.
2. **Exit code** of generate and wait. 0 is real success. 2 means still running: not a failure, so poll again. 5 means that the daemon accepted the task but the provider call failed (missing key, a 4xx answer, a network failure). 1, 3 and 4 are client or daemon errors. Check the exit code before you describe any output.
3. **Stderr lines that begin "WARN: ".** On exit 5 the command writes several of them: the provider, the reason, the size of the placeholder written. Quote the reason.
4. **Fields in the stdout JSON.** \`file.providerError\` (text) and \`file.usedStubFallback\` (true/false) appear when a fallback happened, and \`file.intentionalStub\` (true/false) when no real renderer exists for the provider. With a non-null \`providerError\`, say that the call failed, point the user to the Media section of Settings to fix the credential, and offer to retry after they confirm. Do not replace the message with a diagnosis of your own.
5. **The placeholder itself:** a 1×1 transparent PNG of about 67 bytes, with a \`providerNote\` that begins "[stub]". Tell a pending integration (\`intentionalStub\` true) from a failed call (\`providerError\` set).

Some less common image, video and music providers have only a placeholder renderer. You may narrate their placeholder as expected, and mention that the real integration has not landed yet.`;
