/*
 * Pins the exact text of both blocks, blank lines included, since a changed byte in the plugin
 * block breaks the fixtures of plugin authors.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { renderActiveStageBlock, renderPluginBlock } from './plugin-blocks.ts';

test('the plugin block keeps the bytes that plugin authors compare with', () => {
  const plugin = { pluginId: 'simple-deck', pluginVersion: '1.0.0' };
  // Without a title the id takes its place, and empty inputs and atoms leave no headings behind.
  assert.equal(
    renderPluginBlock({ ...plugin, inputs: {}, resolvedContext: { atoms: [] } }),
    '\n\n## Active plugin\n\nThe user applied plugin **simple-deck** (`simple-deck@1.0.0`).',
  );
  // Covers the sections together: description and query lose their outer whitespace, capital
  // "Zeta" sorts before "alpha", and an empty value is printed as "(empty)".
  assert.equal(
    renderPluginBlock({
      ...plugin,
      pluginTitle: 'Simple deck',
      pluginDescription: ' Ten slides. ',
      query: 'A pitch for tea\n',
      inputs: { b: '', alpha: 0.5, Zeta: true },
      resolvedContext: { atoms: ['todo-write'] },
    }),
    `

## Active plugin

The user applied plugin **Simple deck** (\`simple-deck@1.0.0\`).

Ten slides.

The plugin's example brief is: _A pitch for tea_

## Plugin inputs

Treat these as authoritative answers to questions the plugin author baked into the brief — do not re-ask the user about them.

- **Zeta**: true
- **alpha**: 0.5
- **b**: (empty)

## Plugin atoms

The plugin opted into these workflow atoms; prefer them over ad-hoc shortcuts:

- \`todo-write\``,
  );
});

test('a stage block joins the visible atom bodies', () => {
  const atom = (atomId: string, body: string) => ({ atomId, pluginId: atomId, body });
  // The bodiless atom in the middle must vanish along with its separator.
  const bodies = [atom('a', 'First.\n'), atom('empty', ''), atom('b', 'Second.')];
  assert.equal(
    renderActiveStageBlock({ stageId: 'build', bodies, iteration: 2 }),
    '\n\n## Active stage: build (iteration 2)\n\n### a\n\nFirst.\n\n---\n\n### b\n\nSecond.',
  );
  // With no body left, even the stage heading is dropped.
  assert.equal(renderActiveStageBlock({ stageId: 'build', bodies: [atom('a', '')] }), '');
});
