/*
 * Turns what a user attached to a project (mentioned plugins, a picked prompt template, a saved
 * project template) into lists of Markdown lines for the agent's prompt. The three exported line
 * builders return an empty list when there is nothing to show, and otherwise start with an empty
 * string, so that their results can be spread one after another with a blank line between. Loosely
 * typed metadata goes through the field readers, and `cut` bounds the long bodies.
 */
import type { ProjectMetadata, ProjectTemplate } from '../../projects.ts';
import { breakFences } from '../markdown.ts';
import { recordIn, textIn, textsIn } from './fields.ts';

const PROMPT_LIMIT = 4000;
/**
 * Holds for each file by itself: three long files can still add about 36,000 characters.
 */
const FILE_LIMIT = 12000;

/** The plugins that the user mentioned with "@". */
export function mentionedPluginLines(plugins: unknown): string[] {
  if (!Array.isArray(plugins) || plugins.length === 0) return [];
  return [
    '',
    '### @ plugin context',
    'The user selected these plugins as additive context through @ mentions. They are requested references: combine them with the brief. Only the explicit active-plugin block, when present, is the executable, pinned plugin snapshot.',
    ...plugins.flatMap((plugin) => {
      const record = recordIn(plugin);
      const id = textIn(record?.id);
      // A title of only spaces trims to nothing, so the id stands in for it. An entry with neither
      // returns an empty array, which `flatMap` flattens away.
      const title = textIn(record?.title).trim() || id;
      if (!title) return [];
      const description = textIn(record?.description).trim();
      // Title "Deck" with id "deck-1" and no description gives "- Deck (`deck-1`)".
      return [`- ${title}${id ? ` (\`${id}\`)` : ''}${description ? ` — ${description}` : ''}`];
    }),
  ];
}

/** The prompt template that the user picked for an image or a video, when it has a prompt. */
export function referencePrompt(metadata: ProjectMetadata) {
  const template = recordIn(metadata.promptTemplate);
  const prompt = textIn(template?.prompt);
  // The trimmed copy serves only to test for blankness; the prompt is handed on with its own
  // spacing.
  return template && prompt.trim()
    ? { template, prompt, title: textIn(template.title) }
    : undefined;
}

/**
 * The prompt may hold triple backticks of its own, so `breakFences` treats it before it goes
 * between the fences. That happens ahead of `cut`, so the limit counts the text as it is printed.
 */
export function referencePromptLines(metadata: ProjectMetadata): string[] {
  const reference = referencePrompt(metadata);
  if (!reference) return [];
  const { template, prompt, title } = reference;
  // Fields without a value vanish: with only category "poster" and aspect "3:4", the line reads
  // "category: poster · aspect: 3:4".
  const details = [
    ['category', textIn(template.category)],
    ['suggested model', textIn(template.model)],
    ['aspect', textIn(template.aspect)],
    ['tags', textsIn(template.tags).join(', ')],
  ].flatMap(([name, value]) => (value ? [`${name}: ${value}`] : []));
  const summary = textIn(template.summary);
  return [
    '',
    `### Reference prompt template — "${title || 'untitled'}"`,
    ...(details.length > 0 ? [details.join(' · ')] : []),
    ...(summary ? ['', summary] : []),
    '',
    "The user picked this template as inspiration. Treat it as a structural and stylistic reference: borrow composition, palette cues, lighting language, lens or motion direction and the level of detail. Adapt the wording to the user's own subject and brief, and never generate the template's subject verbatim. Where a field above is unknown, the user wants the template's defaults.",
    '',
    '```text',
    cut(breakFences(prompt), PROMPT_LIMIT, (omitted) => `… (truncated ${omitted} chars)`),
    '```',
    ...sourceLines(recordIn(template.source)),
  ];
}

/**
 * A missing license is spelled out as "unspecified" and a missing author is left out, so the
 * attribution line appears for any source record.
 */
function sourceLines(source: Readonly<Record<string, unknown>> | undefined): string[] {
  if (!source) return [];
  const author = textIn(source.author);
  const origin = `${textIn(source.repo)}${author ? ` by ${author}` : ''}`;
  const license = textIn(source.license) || 'unspecified';
  return [
    '',
    `Source: ${origin} — license ${license}. Preserve attribution if you echo the template language directly.`,
  ];
}

/** The saved template that a template project starts from. */
export function templateLines(
  template: Pick<ProjectTemplate, 'name' | 'description' | 'files'> | null | undefined,
): string[] {
  if (!template || template.files.length === 0) return [];
  const { name, description, files } = template;
  return [
    '',
    `### Template reference — "${name}"${description ? ` (${description})` : ''}`,
    "These HTML snapshots are what the user wants to start from. Read them as a stylistic and structural reference. You may copy structure, palette, typography and component patterns and adapt them to the new brief, but never ship them verbatim: produce your own artifact, one that visibly inherits the template's design language.",
    ...files.flatMap((file) => [
      '',
      `#### \`${file.name}\``,
      '```html',
      cut(file.content, FILE_LIMIT, (omitted) => `<!-- … truncated (${omitted} chars omitted) -->`),
      '```',
    ]),
  ];
}

/**
 * Text of exactly `limit` characters stays whole. With a limit of 4000, a text of 4100 keeps its
 * first 4000 and gets a notice about 100 on a line of its own, so the result is slightly longer
 * than the limit.
 */
function cut(text: string, limit: number, notice: (omitted: number) => string): string {
  return text.length > limit ? `${text.slice(0, limit)}\n${notice(text.length - limit)}` : text;
}
