/**
 * Builds the two prompts for the synthesis and shortens a transcript that is too large for them.
 * The system prompt is fixed and sets the outline, while the user prompt carries the project's
 * inputs under headings of their own. The shortening is a separate step that the caller applies
 * first, since the prompt builder inserts the transcript as it gets it.
 */
const INPUT_BODY_CAP_BYTES = 384 * 1024;
const COUNT_PLACEHOLDER = '__N__';
/**
 * Itself a line of JSON, so a shortened transcript still reads as JSONL.
 */
const TRUNCATION_MARKER = `{"kind":"truncated","reason":"size","omittedBytes":${COUNT_PLACEHOLDER}}`;

const SYSTEM_PROMPT = `You are a senior product designer. You synthesize a finalized design package from a multi-turn design conversation.

Write one Markdown document, DESIGN.md. It records the durable design intent of the project, so that a fresh contributor, human or model, can rebuild the context without replaying the chat. Keep decisions and their reasons; leave out the back and forth that led to them.

Use exactly this outline, in this order:

# DESIGN.md
## Summary
## Brand & Voice
## Information Architecture
## Components & Patterns
## Visual System
## Open Questions
## Provenance

The Provenance section lists these five, each as a plain Markdown bullet of label, colon and value:
- Project ID: the project id
- Design system: its id, or none
- Current artifact: its file name, or none
- Transcript message count: the number
- Generated at: the generation time in UTC
Put no emphasis on the labels or the colons. Values may use inline code.

Rules:
- Output the Markdown body alone: no preamble, no closing remark, no chat framing.
- Invent nothing that the inputs do not support.
- When an input is missing or empty, say so explicitly in the matching section.`;

export interface SynthesisInputs {
  projectId: string;
  /** Already cut to what fits. */
  transcript: string;
  transcriptMessageCount: number;
  designSystemId: string | null;
  designSystemText: string | null;
  artifact: { name: string; body: string } | undefined;
  generatedAt: Date;
}

/**
 * Every heading is printed even when its input is missing, with a remark in place of the content,
 * because the system prompt asks the model to name what is missing.
 */
export function buildSynthesisPrompt(inputs: SynthesisInputs): {
  systemPrompt: string;
  userPrompt: string;
} {
  const { projectId, artifact, designSystemId, designSystemText } = inputs;
  const userPrompt = [
    `The following inputs describe the design session for project ${projectId}.`,
    '',
    '## Transcript (JSONL)',
    inputs.transcript,
    '',
    `## Active design system: ${designSystemId ?? 'none'}`,
    designSystemText?.trim() ? designSystemText : '(no design system selected for this project)',
    '',
    `## Current artifact: ${artifact?.name ?? 'none'}`,
    artifact?.body ?? '(no artifact in scope for this finalize)',
    '',
    '## Generation context',
    `- Generated at: ${inputs.generatedAt.toISOString()}`,
    `- Project ID: ${projectId}`,
    `- Transcript message count: ${inputs.transcriptMessageCount}`,
    '',
    'Synthesize DESIGN.md per the system instructions.',
  ].join('\n');
  return { systemPrompt: SYSTEM_PROMPT, userPrompt };
}

/** Leaves out whole lines from the middle: how a design began and where it stands matter most. */
export function truncateTranscriptForPrompt(
  transcript: string,
  capBytes = INPUT_BODY_CAP_BYTES,
): string {
  const size = Buffer.byteLength(transcript);
  if (size <= capBytes) return transcript;
  const [header = '', ...body] = transcript.split('\n');
  // The marker is measured with its placeholder, and the count that replaces it can be longer; the
  // extra bytes leave room for that.
  const reserved = lineBytes(header) + lineBytes(TRUNCATION_MARKER) + 64;
  // Half for each end. With a cap of 300, the header `header` (7) and the marker (58) reserve 129,
  // which leaves 85 per end: eight lines of 10 bytes fit, a ninth does not.
  const budget = Math.floor((capBytes - reserved) / 2);
  const head = linesWithin(budget, body);
  // Only lines after the head are considered, so none is kept twice. They are reversed to count
  // from the end, then reversed back into order.
  const tail = linesWithin(budget, body.slice(head.length).reverse()).reverse();
  const kept = [header, ...head, ...tail].join('\n');
  if (head.length + tail.length === body.length) return kept;
  const omitted = size - Buffer.byteLength(kept);
  const marker = TRUNCATION_MARKER.replace(COUNT_PLACEHOLDER, String(omitted));
  return [header, ...head, marker, ...tail].join('\n');
}

/**
 * The extra byte is the newline that joins the line to the next.
 */
const lineBytes = (line: string) => Buffer.byteLength(line) + 1;

/** The lines from the first on that fit together. */
function linesWithin(budget: number, lines: readonly string[]): string[] {
  let left = budget;
  const end = lines.findIndex((line) => {
    left -= lineBytes(line);
    return left < 0;
  });
  // Stops at the first line that does not fit, even if a later, shorter one would, so the kept
  // lines have no gap. An index of -1 means that all fit.
  return end === -1 ? [...lines] : lines.slice(0, end);
}
