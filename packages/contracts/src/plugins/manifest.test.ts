/*
 * Pins what the manifest schema keeps, fills in and refuses, and the order in which localized text
 * falls back. The manifest cases extend a minimal valid manifest, mostly through its `vx` section.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { resolveLocalizedText } from './localized-text.ts';
import { PluginManifestSchema } from './manifest.ts';

const manifest = { name: 'my-plugin', version: '1.0.0' };
const surface = { id: 'size', kind: 'choice', persist: 'run' };

/**
 * Gives an empty list for a valid manifest, as `error` is undefined then.
 */
const issuesOf = (vx: object) =>
  PluginManifestSchema.safeParse({ ...manifest, vx }).error?.issues ?? [];

test('fields that the schema does not know survive at every depth', () => {
  // Contains nothing that has a default, so the output must equal the input. `primary: 'yes'` is
  // no boolean, yet it passes: the first member of the design system's union doesn't know the
  // field and keeps it.
  const authored = {
    ...manifest,
    homeGrown: [1],
    vx: {
      mood: 'calm',
      genui: { surfaces: [{ ...surface, trigger: { stageId: 's', after: 2 }, tint: 'blue' }] },
      context: { designSystem: { ref: 'paper', primary: 'yes' } },
      pipeline: { stages: [{ id: 's', atoms: [], budget: { usd: 1 } }] },
    },
  };
  assert.deepEqual(PluginManifestSchema.parse(authored), authored);
});

test('a connector reference without tools gets a list of its own', () => {
  const parse = () =>
    PluginManifestSchema.parse({
      ...manifest,
      vx: { connectors: { required: [{ id: 'github' }] } },
    }).vx?.connectors?.required?.[0]?.tools;
  // Changes the first result; the second parse must not see it. A single default array shared
  // between parses would fail here.
  parse()?.push('github.get_issue');
  assert.deepEqual(parse(), []);
});

test('a manifest that could not work is refused', () => {
  for (const name of ['', 'My-plugin', '-plugin', 'my plugin']) {
    assert.equal(PluginManifestSchema.safeParse({ ...manifest, name }).success, false, name);
  }
  assert.equal(PluginManifestSchema.safeParse({ name: 'my-plugin' }).success, false);
  // Each entry breaks one rule, so exactly one issue is expected. A second one would mean that the
  // sample is wrong in some other way too.
  const refused = [
    { pipeline: { stages: [{ id: 's' }] } },
    { genui: { surfaces: [{ ...surface, timeout: 0 }] } },
    { genui: { surfaces: [{ ...surface, timeout: 1.5 }] } },
    { genui: { surfaces: [{ ...surface, persist: undefined }] } },
    { kind: null },
  ];
  for (const vx of refused) assert.equal(issuesOf(vx).length, 1, JSON.stringify(vx));
  // The message of the refinement has to come through the union of string and map, at the path of
  // the query.
  assert.deepEqual(
    issuesOf({ useCase: { query: {} } }).map(({ path, message }) => ({ path, message })),
    [
      {
        path: ['vx', 'useCase', 'query'],
        message: 'Localized text must include at least one locale.',
      },
    ],
  );
});

test('localized text falls back by language, then to the fallback, then to any', () => {
  const both = { en: 'Tea', 'zh-CN': '茶' };
  // Each row is value, locale, expected text. Falling back goes from region to language but not
  // back: "zh" doesn't find "zh-CN" and ends at English. In the row for "de" the empty French text
  // is skipped.
  const cases = [
    [both, 'zh-CN', '茶'],
    [both, 'zh', 'Tea'],
    [both, undefined, 'Tea'],
    [{ zh: '茶' }, 'zh-TW', '茶'],
    [{ fr: '', zh: '茶' }, 'de', '茶'],
    [{ en: '' }, 'en', ''],
    ['Tea', 'fr', 'Tea'],
    [undefined, 'fr', ''],
  ] as const;
  for (const [value, locale, text] of cases) {
    assert.equal(resolveLocalizedText(value, locale), text);
  }
  // The fallback is shortened to its language too: "pt-BR" finds "pt". Without that step the first
  // text, "Tea", would win.
  assert.equal(resolveLocalizedText({ en: 'Tea', pt: 'Chá' }, 'de', 'pt-BR'), 'Chá');
});
