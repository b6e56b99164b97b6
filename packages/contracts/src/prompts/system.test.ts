/*
 * Composes whole prompts with both composers and checks them as plain text, so the blocks are
 * tested together and not one by one. A fixed model table and a stub panel renderer stand in for
 * the real sources, which keeps the results independent of them. One fully filled input sets the
 * expected order of blocks; the later tests vary or leave out single fields to see which blocks
 * drop out or change wording. The last test runs the shared composer, which takes no sources.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { defaultCritiqueConfig } from '../critique.ts';
import { composeSystemPrompt as composeSharedPrompt } from './shared-system.ts';
import { composeSystemPrompt, type SystemPromptInput } from './system.ts';

/**
 * The provider defaults to 'openai', so only rows from another provider name one.
 */
const row = (id: string, provider = 'openai') => ({ id, provider });
/**
 * Every kind of media has at least one model. The image list mixes two providers, so a test can
 * tell whether the contract lists them all or just one provider's.
 */
const sources = {
  mediaModels: {
    image: [row('gpt-image-2'), row('dall-e-3'), row('flux-pro', 'bfl')],
    video: [row('veo-3', 'google')],
    audio: { music: [row('suno-v5')], speech: [row('minimax-tts')], sfx: [row('audiocraft')] },
  },
  // Prints only the skill id under a heading of its own, which is enough to show that the panel
  // was asked for and received the right skill.
  renderPanelPrompt: ({ skill }: { skill: { id: string } }) => `# Panel for ${skill.id}`,
};
const compose = (input: SystemPromptInput) => composeSystemPrompt(input, sources);

/**
 * Sets the fields for nearly every block at once. Some values are awkward on purpose: the agent id
 * has blanks and a capital yet must still match, one MCP server has a blank id and another has no
 * label. The critique is enabled with brand and skill present, so the image kind alone is what
 * keeps the panel out.
 */
const everything: SystemPromptInput = {
  agentId: ' Codex ',
  streamFormat: 'plain',
  memoryBody: 'Likes teal.',
  userInstructions: 'Be brief.',
  projectInstructions: 'Use tabs.',
  designSystemTitle: 'Harbor',
  designSystemBody: '# Harbor',
  designSystemTokensCss: ':root { --bg: white; }',
  designSystemFixtureHtml: '<button>',
  craftBody: 'Track caps.',
  craftSections: ['typography', 'color'],
  skillName: 'poster',
  skillBody: 'See assets/template.html and html-in-canvas.md.',
  pluginBlock: '\n\n## Active plugin',
  activeStageBlocks: ['\n\n## Active stage: build', ' '],
  metadata: { kind: 'image', imageModel: 'gpt-image-2', skipDiscoveryBrief: true },
  critique: { ...defaultCritiqueConfig(), enabled: true },
  critiqueBrand: { name: 'Harbor', design_md: '' },
  critiqueSkill: { id: 'poster' },
  connectedExternalMcp: [
    { id: 'alpha', label: 'Alpha Images' },
    { id: ' ', label: 'Nameless' },
    { id: 'beta' },
  ],
};

test('every block stands once, in the order that sets its precedence', () => {
  const prompt = compose(everything);
  // Listed in the expected order of the prompt. Moving a block in the composer means moving its
  // line here too. The panel heading is absent because this input is a media run.
  const headings = [
    '# API mode — no tools available (read first — overrides every rule below)',
    '# Automated project mode — skip discovery form',
    '# VX core directives (read first — they override anything later in this prompt)',
    '# Identity and workflow charter (background)',
    '## Personal memory (auto-extracted from past chats)',
    '## Custom instructions (user-level)',
    '## Custom instructions (project-level)',
    '## Active design system — Harbor',
    '## Active design system tokens — Harbor',
    '## Reference fixture — Harbor',
    '## Active craft references — typography, color',
    '## Active skill — poster',
    '## Active plugin',
    '## Active stage: build',
    '## Project metadata',
    '## Media generation contract (load-bearing — overrides softer wording above)',
    '## Codex built-in imagegen override (load-bearing — Codex only)',
    '## External MCP servers — already authenticated',
  ];
  // Splitting at a text that occurs once gives two parts, so a length of 2 proves exactly one
  // occurrence; a missing heading gives 1 and a doubled one 3. Only then is the position found by
  // indexOf the position of the block. The newline in the search makes the heading end where the
  // line ends.
  const places = headings.map((heading) => {
    assert.equal(prompt.split(`${heading}\n`).length, 2, heading);
    return prompt.indexOf(`${heading}\n`);
  });
  // The positions must already be ascending. toSorted returns a copy; sorting in place would
  // compare the array with itself and always pass. The numeric comparator matters because the
  // default order compares numbers as strings, which puts 1000 before 200.
  assert.deepEqual(
    places,
    places.toSorted((a, b) => a - b),
  );
  // Both files are named in the skill body. The asset keeps its path, while the bare
  // html-in-canvas.md comes out under references/.
  assert.match(prompt, /read `assets\/template\.html`, `references\/html-in-canvas\.md` through/);
  // Three servers go in and two come out: the one with the blank id is dropped, and the one
  // without a label is listed by its id alone.
  assert.match(prompt, /\n\n- `alpha` \(Alpha Images\)\n- `beta`\n\n/);
  // The image models appear in table order and across providers.
  assert.ok(prompt.includes('**image**: `gpt-image-2`, `dall-e-3`, `flux-pro`\n'));
  assert.ok(!prompt.includes('# Panel for'), 'media runs are never critiqued');
  // In Markdown, a line of dashes directly below text turns that text into a heading, so each rule
  // needs an empty line before it.
  assert.doesNotMatch(prompt, /\S\n---\n/, 'a rule right under a text makes it a heading');
});

test('blocks stay out when their input does not ask for them', () => {
  // Here skipDiscoveryBrief is the string 'true' and not the boolean, and the stream format is not
  // 'plain'. Neither of the two blocks that can stand before the core directives may appear, which
  // the check on the start of the prompt proves for both at once.
  const prompt = compose({
    streamFormat: 'json',
    metadata: { kind: 'image', skipDiscoveryBrief: 'true' },
  });
  assert.ok(prompt.startsWith('# VX core directives'));
  // This model has the same provider as gpt-image-2 in the table, so agent, media kind and
  // provider together are not enough to bring in the override.
  const dallE = { agentId: 'codex', metadata: { kind: 'image', imageModel: 'dall-e-3' } };
  assert.ok(!compose(dallE).includes('Codex built-in imagegen override'));
  // The input qualifies for the override in every other way, as the first test shows; the explicit
  // false alone removes it.
  const grantedLater = compose({ ...everything, includeCodexImagegenOverride: false });
  assert.ok(!grantedLater.includes('Codex built-in imagegen override'));
  // Only the metadata changes against the full input. With the kind no longer a media kind, the
  // same critique settings now yield the panel, set off by an empty line.
  const critiqued = { ...everything, metadata: { kind: 'prototype' } };
  assert.ok(compose(critiqued).includes('\n\n# Panel for poster'));
});

test('the deck framework goes to decks and, on a condition, to free-form briefs', () => {
  // Each case holds a name for the failure message, the input and the expected form of the
  // framework. The two seed cases differ only in the skill body: naming assets/template.html means
  // that the skill brings its own deck, so the framework stays out.
  const cases: [string, SystemPromptInput, 'whole' | 'conditional' | 'none'][] = [
    ['nothing known', {}, 'conditional'],
    ['free-form project', { metadata: { kind: 'other' } }, 'conditional'],
    ['deck project', { metadata: { kind: 'deck' } }, 'whole'],
    ['deck skill without a seed', { skillMode: 'deck', skillBody: 'Slides.' }, 'whole'],
    ['deck skill with a seed', { skillMode: 'deck', skillBody: 'assets/template.html' }, 'none'],
    ['prototype', { metadata: { kind: 'prototype' } }, 'none'],
  ];
  for (const [name, input, expected] of cases) {
    const prompt = compose(input);
    const conditional = prompt.includes('\n\n---\n\n## If this brief is a slide deck');
    const whole = prompt.includes('# Slide deck — fixed framework (');
    // The conditional wording is tested first, so a prompt that contains both texts counts as
    // 'conditional' and not as 'whole'.
    assert.equal(conditional ? 'conditional' : whole ? 'whole' : 'none', expected, name);
  }
});

test('the shared variant has its own markers, contract and pre-flight files', () => {
  // The video kind is given without a model, so the metadata block has to ask for it.
  const prompt = composeSharedPrompt({
    skillBody: 'Read refresh-contract.md first.',
    metadata: { kind: 'video' },
  });
  assert.match(prompt, /- \*\*videoModel\*\*: \(unknown - ask: which video model to use\)/);
  assert.match(prompt, /read `references\/refresh-contract\.md` through/);
  // The shared contract writes a plain hyphen where the daemon's heading has a long dash, so this
  // match also tells the two contracts apart.
  assert.ok(prompt.includes('## Media generation contract (load-bearing - overrides'));
  // The shared composer receives no model tables and therefore has no list of ids to print.
  assert.ok(!prompt.includes('Allowed model IDs'));
});
