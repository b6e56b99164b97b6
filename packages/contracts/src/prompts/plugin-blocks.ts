/**
 * Renders an applied plugin and the active workflow stage as Markdown blocks to append to a
 * prompt. Both blocks begin with two line breaks and end without one, so they can follow earlier
 * text directly. `renderPluginBlock` adds its sections in a fixed order and leaves out the empty
 * ones, while `renderActiveStageBlock` yields an empty string when it has no atom to show.
 */
export type PluginInputValue = string | number | boolean;

/** The members of an applied-plugin snapshot that the prompt shows. */
export type PluginBlockSource = {
  pluginId: string;
  pluginVersion: string;
  pluginTitle?: string;
  pluginDescription?: string;
  query?: string;
  inputs?: Readonly<Record<string, PluginInputValue | undefined>>;
  resolvedContext?: { atoms?: readonly string[] };
};

export type AtomBody = { atomId: string; pluginId: string; body: string };

export type ActiveStage = { stageId: string; bodies: readonly AtomBody[]; iteration?: number };

/** Plugin authors keep this text as a fixture and compare it byte for byte: every change breaks theirs. */
export function renderPluginBlock(snapshot: PluginBlockSource): string {
  const { pluginId, pluginVersion, pluginTitle, pluginDescription, query } = snapshot;
  const lines = [
    '\n\n## Active plugin',
    '',
    `The user applied plugin **${pluginTitle || pluginId}** (\`${pluginId}@${pluginVersion}\`).`,
  ];
  if (pluginDescription) lines.push('', pluginDescription.trim());
  if (query) lines.push('', `The plugin's example brief is: _${query.trim()}_`);

  // Compares by character code, not by locale, so the order is the same on every machine. Object
  // keys are unique, so a result for equal keys is not needed.
  const inputs = Object.entries(snapshot.inputs ?? {}).sort(([a], [b]) => (a < b ? -1 : 1));
  if (inputs.length > 0) {
    lines.push(
      '',
      '## Plugin inputs',
      '',
      'Treat these as authoritative answers to questions the plugin author baked into the brief — do not re-ask the user about them.',
      '',
      ...inputs.map(([key, value]) => `- **${key}**: ${formatInput(value)}`),
    );
  }

  const atoms = snapshot.resolvedContext?.atoms ?? [];
  if (atoms.length > 0) {
    lines.push(
      '',
      '## Plugin atoms',
      '',
      'The plugin opted into these workflow atoms; prefer them over ad-hoc shortcuts:',
      '',
      ...atoms.map((atom) => `- \`${atom}\``),
    );
  }
  return lines.join('\n');
}

/**
 * `false` and 0 are real answers and print as such; a plain truthiness test would turn them into
 * "(empty)".
 */
export function formatInput(value: PluginInputValue | null | undefined): string {
  return value === undefined || value === null || value === '' ? '(empty)' : String(value);
}

/** Empty when no atom of the stage has a body. */
export function renderActiveStageBlock({ stageId, bodies, iteration }: ActiveStage): string {
  const visible = bodies.filter(({ atomId, body }) => atomId && body);
  if (visible.length === 0) return '';
  // The first pass, with iteration 0 or none, gets no suffix.
  const suffix = iteration !== undefined && iteration > 0 ? ` (iteration ${iteration})` : '';
  const sections = visible.map(({ atomId, body }) => `\n\n### ${atomId}\n\n${body.trim()}`);
  // Each section brings its own leading blank line, so the separator needs one only in front, and
  // a single section gets no rule.
  return `\n\n## Active stage: ${stageId}${suffix}${sections.join('\n\n---')}`;
}
