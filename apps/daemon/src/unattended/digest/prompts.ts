/*
 * Writes the texts that a digest's agent is given: a short user message, a brief on data and
 * layout, and the full instructions of the turn. The brief from `buildOrbitSystemPrompt` comes
 * back as an argument of `unattendedOrbitInstructions`, which sets the template's rules before it
 * and the unattended rules behind it. Message and brief each derive their window from the `now`
 * they are given, so callers must pass both the same value for them to agree. A null template
 * leaves out the parts that speak of one.
 */
import { basename } from 'node:path';
import { SKILLS_CWD_ALIAS } from '../../library/skills/skill-root.ts';
import { formatLocalProjectTimestamp, localTimeZone } from '../wall-times.ts';
import type { OrbitTemplate } from './records.ts';

/** The day that a digest run at `now` looks back on. */
function digestWindow(now: string): [start: Temporal.Instant, end: Temporal.Instant] {
  // The text needs a UTC offset or a `Z`; without one `Instant.from` throws a RangeError.
  const end = Temporal.Instant.from(now);
  // These are 24 elapsed hours, not a calendar day. In Berlin a run at 08:00 (GMT+2) on 29 March
  // 2026, when the clocks went forward, looks back to 07:00 (GMT+1) the day before.
  return [end.subtract({ hours: 24 }), end];
}

/** Local time with the zone's offset behind it, as in "2026-03-02 09:00 (GMT+2)". */
export function formatLocalOrbitPromptTimestamp(
  instant: Temporal.Instant,
  zone = localTimeZone(),
): string {
  // The offset belongs to the instant, not just to the zone: Berlin gives GMT+1 in winter and
  // GMT+2 in summer. Splitting into parts yields the offset without the date that the formatter
  // would put beside it.
  const offset = new Intl.DateTimeFormat(undefined, { timeZone: zone, timeZoneName: 'shortOffset' })
    .formatToParts(instant.epochMilliseconds)
    .find(({ type }) => type === 'timeZoneName')?.value;
  return `${formatLocalProjectTimestamp(instant, zone)}${offset ? ` (${offset})` : ''}`;
}

/** What the user would have typed. */
export function buildOrbitPrompt(now: string, template: OrbitTemplate | null): string {
  // The arrow function matters: handed to `map` directly, the formatter would get the array index
  // as its `zone`.
  const [start, end] = digestWindow(now).map((instant) => formatLocalOrbitPromptTimestamp(instant));
  return [
    "Create today's Riviv daily digest as a Live Artifact.",
    `Use my connected work data from ${start} through ${end}.`,
    ...(template ? [`Follow the selected Riviv template: ${template.name}.`] : []),
  ].join('\n\n');
}

/** What a digest is and how to come by its data. */
export function buildOrbitSystemPrompt(now: string, template: OrbitTemplate | null): string {
  // Left as instants, these print in UTC, as in "2026-03-02T07:00:00Z", whereas the user message
  // gives the same window in local time.
  const [start, end] = digestWindow(now);
  return [
    `Build a polished daily digest, as a Live Artifact, of what changed in the user's connected work data during the past 24 hours and of what to do next.

Time window: ${start} through ${end}.`,
    DIGEST_BRIEF,
    ...(template ? [templateFiles(template)] : []),
  ].join('\n\n');
}

/**
 * Fixed text; the window and the template are put around it by its caller. Two tries of 120
 * seconds bound the wait for the curated list to four minutes. The final message asked for when
 * discovery fails has a reader: a run that succeeds without an artifact is recorded as failed,
 * with the agent's answer as the explanation. Commands and flags are plain text here, so a change
 * to the command-line tool has to be carried over by hand.
 */
const DIGEST_BRIEF = `Work on your own: ask no follow-up questions, show no question form and wait for no input. Choose sensible defaults.

Be quick. Sample at most 3 relevant data sources.
- First run \`tools connectors list --use-case personal_daily_digest --format compact\` with a 120-second time-out. When it times out or prints nothing, run it once more with another 120 seconds.
- When this curated command is unsupported or rejected, or yields no usable tool, fall back at once to \`tools connectors list --format compact\`.
- When discovery still fails, or neither list yields a usable connected read-only data tool, create no empty-state artifact: send one short final message that loading the data failed, and stop.
- Drop a single source that fails after discovery (authorisation, permissions, time-out, malformed, empty or oversized output) and go on with the others.
- Once the artifact is registered, send one short final message with the artifact id and stop.

Choosing tools:
- Author and register the artifact with the live-artifact skill.
- Prefer the curated list, and in it recent-activity, search, list and changed-item tools that can be bounded to the time window.
- Avoid provider metadata, "api_root", schema, health, status, broad "fetch_all" and block-content dump tools unless they are truly needed.
- Write each tool's input as a small JSON file under \`.daily-digest-tmp/\` in the project, and reuse the file when you retry that tool. Folders whose names begin with a dot stay out of the user's Design Files panel.
- Never keep raw responses or sensitive fields in artifact files: no headers, cookies, authorisation values, tokens, secrets, credentials, passwords, stack traces or unbounded payloads.

Refresh support:
- When at least one read-only data call succeeded, register exactly one refresh source, document.sourceJson, taken from the most representative successful call. Give it a relative window ("last 24 hours" or the like), not this run's literal timestamps, and a bounded input free of credentials and raw payloads.
- When no data call succeeded, leave it out. Invent no source.
- When registering the refresh source fails, retry once with a smaller input; then register a static artifact without it rather than fail the digest.

The artifact should include:
- a plain-language headline with the window's timestamp;
- 3 to 5 key takeaways about real changes, decisions, blockers and opportunities;
- a short section for each useful source;
- recommendations for today;
- a short "What I checked today" footnote that says in user-friendly words what was reviewed, quiet, unavailable or sparse, without raw errors, HTTP codes, internal ids, tool names, schemas or system details;
- links or identifiers where the data has them;
- when discovery succeeded but the checked sources were quiet, a quiet-day briefing with next steps.

Voice and synthesis examples:
- "Two pull requests for the checkout were merged yesterday; the third waits for your review."
- "The launch plan gained a section on pricing, and Mara left two open questions for you in it."
- "Start with the pricing questions: the review at two o'clock depends on them."

Keep the artifact to one responsive HTML view of roughly 200 lines of template and styles at most, without a long design critique pass. Sparse or partly unavailable data still yields an artifact; failed discovery fails fast. Never invent activity.

The artifact reads as a normal daily briefing for a person. It mentions neither Vantrel's internals, data plumbing, tool runs and automation nor raw failures.`;

/**
 * Points the agent to the staged copy instead of repeating the files. The request's `template`
 * must be the one that was staged, or these paths lead nowhere.
 */
function templateFiles({ id, name, dir, examplePrompt }: OrbitTemplate): string {
  // Staging is given the same `basename(dir)`, so the two must change together:
  // "/skills/orbit-general" becomes "orbit-general" under the alias.
  const root = `${SKILLS_CWD_ALIAS}/${basename(dir)}`;
  return `Selected example template:
- Skill id: ${id}
- Skill name: ${name}
- Staged root: ${root}/

Before you write anything, read "${root}/SKILL.md" and, when present, "${root}/example.html". Follow the template's structure, layout, tokens, domain rules and visual language, and still register the artifact through the live-artifact workflow.

Selected template example prompt:

${examplePrompt.trim()}`;
}

/** The instructions of the chat turn that makes a digest. */
export function unattendedOrbitInstructions(brief: string, template: OrbitTemplate | null): string {
  // Without a template the first part is an empty string; the filter drops it, so that the text
  // does not begin with blank lines.
  return [renderOrbitTemplateSystemPrompt(template), brief, UNATTENDED_RULES]
    .filter(Boolean)
    .join('\n\n');
}

/**
 * Stands last in the instructions and repeats the ban on questions, since nobody is there to
 * answer and a run that waits for input would not get any.
 */
const UNATTENDED_RULES = `You are Riviv, an autonomous activity-summary agent inside Vantrel.
Discover the connectors and their tools yourself through Vantrel's command-line tool; the daemon has chosen none for you.
Create and register a Live Artifact as the final deliverable. Do not merely describe one.
Ask no follow-up questions, emit no \`question-form\` element and wait for no input: this run is unattended. Pick reasonable defaults and complete the artifact.
Keep connector credentials and \`VX_TOOL_TOKEN\` private. Never print or persist secrets.`;

/**
 * Carries the skill's whole body, so the run still has the template's rules when its folder could
 * not be staged.
 */
function renderOrbitTemplateSystemPrompt(template: OrbitTemplate | null): string {
  if (!template) return '';
  // Goes with the run handler, which passes no design system when this flag is false. Changing one
  // side alone would make the prompt contradict the run.
  const designSystemRule = template.designSystemRequired
    ? 'Follow the template first, then apply compatible design-system tokens only where the template permits it.'
    : 'This template opts out of design-system injection: neither the workspace design system nor brand tokens apply.';
  return `## Selected Riviv template skill — ${template.name}

This template is authoritative for the artifact's structure, visual language, tokens, layout and domain-specific synthesis.
The generic Riviv brief and the live-artifact workflow still govern data collection and registration, but they do not override the template's visual rules.
${designSystemRule}

Read the staged side files, \`example.html\` above all, and mirror that example as the skill says.

${template.body.trim()}`;
}
