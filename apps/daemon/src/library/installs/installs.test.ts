/*
 * Runs installs and uninstalls against real folders, links and git clones in a temporary folder.
 * For the GitHub case, local repositories stand where git would look for github.com, so the whole
 * path from URL check to final move is exercised without a network. The refusals are checked after
 * a first successful install, because some of them depend on `deck` already being there.
 * Afterwards the folders are listed to show that nothing half-made remains.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdir, readdir, readFile, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { temporaryFolder } from '../../testing/temporary-folder.ts';
import { gitFailure, sanitizeRepoName } from './github-install.ts';
import { installFromTarget } from './install.ts';
import { uninstallById } from './uninstall.ts';

const SKILL = '---\nname: deck\n---\nDo it.';

/** Commits each folder of `hub` and lets git find it where GitHub would have it. */
function serveRepositories(t: TestContext, hub: string, names: readonly string[]): void {
  for (const name of names) {
    // The identity is given on the command line, so commits work on a machine where git has none
    // configured.
    const git = (...args: string[]) =>
      execFileSync('git', ['-c', 'user.name=t', '-c', 'user.email=t@t', ...args], {
        cwd: join(hub, name),
        stdio: 'pipe',
      });
    git('init', '--quiet');
    git('add', '--all');
    git('commit', '--quiet', '--message', 'x');
  }
  // Git reads these variables as one configuration entry that rewrites the URL prefix to `hub`.
  // They are set on `process.env` because the installer passes that on to `git clone`.
  const settings = {
    GIT_CONFIG_COUNT: '1',
    GIT_CONFIG_KEY_0: `url.file://${hub}/.insteadOf`,
    GIT_CONFIG_VALUE_0: 'https://github.com/someone/',
  };
  Object.assign(process.env, settings);
  // The environment belongs to the whole process, so the rewrite would otherwise outlast this
  // test.
  t.after(() => {
    for (const key of Object.keys(settings)) delete process.env[key];
  });
}

test('a repository is cloned whole, or leaves nothing behind', async (t) => {
  const root = await temporaryFolder(t, {
    'hub/deck/SKILL.md': SKILL,
    'hub/deck/assets/a.css': 'a',
    'hub/other/README.md': '',
    'hub/thief/SKILL.md': SKILL,
    'hub/late-thief/SKILL.md': SKILL,
    'secret.txt': 'secret',
  });
  await symlink('a.css', join(root, 'hub/deck/assets/b.css'));
  // Leads nowhere yet but stays inside the repository, so `deck` must still install.
  await symlink('not-built-yet.css', join(root, 'hub/deck/assets/c.css'));
  // In the clone, two levels up is `data`, where no secret.txt exists. The link is therefore
  // judged by where it would lead, not by a file it finds.
  await symlink('../../secret.txt', join(root, 'hub/thief/notes.txt'));
  // An absolute target that doesn't exist must be refused too, since the file could appear after
  // the install.
  await symlink(join(root, 'not-there-yet.txt'), join(root, 'hub/late-thief/notes.txt'));
  serveRepositories(t, join(root, 'hub'), ['deck', 'other', 'thief', 'late-thief']);
  const user = join(root, 'data/skills');
  await mkdir(user, { recursive: true });
  const install = (name: string) => {
    const target = { source: 'github', url: `https://github.com/someone/${name}` };
    return installFromTarget(target, user, 'skill');
  };

  const dir = join(user, 'deck');
  // The trailing slash passes the URL pattern and is stripped before the folder is named.
  assert.deepEqual(await install('deck/'), { ok: true, dir });
  assert.equal(await readFile(join(dir, 'assets/b.css'), 'utf8'), 'a');
  // `missing` gets as far as git, whose message shows the rewritten path, while `deck/tree/main`
  // fails the URL pattern before any clone. `..` fits the pattern, but joined to the user's folder
  // it gives `data`, which exists.
  const refusals: [string, RegExp][] = [
    ['deck', /^A skill named "deck" is already installed$/],
    ['other', /^Repository does not contain a SKILL\.md file$/],
    ['thief', /^Repository contains links that leave its folder$/],
    ['late-thief', /^Repository contains links that leave its folder$/],
    ['missing', /^git clone failed: Error: fatal: .*hub\/missing/],
    ['deck/tree/main', /^Invalid GitHub URL\. Expected https:\/\/github\.com\/<owner>\/<repo>$/],
    ['..', /already installed/],
  ];
  for (const [name, reason] of refusals) {
    const result = await install(name);
    assert.match(result.ok ? 'installed' : result.error, reason);
  }
  // Scratch folders are made in `data`, beside the library, so this shows that refused clones were
  // removed as well.
  assert.deepEqual(await readdir(join(root, 'data')), ['skills']);
  assert.deepEqual(await readdir(user), ['deck']);
});

test('names of clones, and the line of git that says what failed', () => {
  // Slashes go first, then `.git`, then the name is cut from 70 to 64 characters. A name of just
  // `.git` ends up empty and takes the fallback with the given time, 5.
  assert.equal(sanitizeRepoName(`https://github.com/a/${'x'.repeat(70)}.git//`), 'x'.repeat(64));
  assert.equal(sanitizeRepoName('https://github.com/a/.git', 5), 'skill-5');
  assert.equal(gitFailure("Cloning into 'x'...\nfatal: no\nhint: y\n"), 'fatal: no');
  // Without a `fatal:` or `error:` line, the last line that isn't blank is the reason.
  assert.equal(gitFailure("Cloning into 'x'...\nKilled\n\n"), 'Killed');
});

test('a local folder is linked, and only the link is removed again', async (t) => {
  const root = await temporaryFolder(t, {
    'mine/deck/SKILL.md': SKILL,
    'mine/deck/examples/one.html': '',
    'mine/plain/README.md': '',
    'user/.keep': '',
    'built-in/shipped/SKILL.md': '---\nname: shipped\n---\n',
  });
  const deck = join(root, 'mine/deck');
  const user = join(root, 'user');
  await symlink(deck, join(root, 'mine/alias'));
  const install = (path: unknown) => installFromTarget({ source: 'local', path }, user, 'skill');
  const uninstall = (id: string) => uninstallById(id, user, join(root, 'built-in'), 'skill');

  // Installed through an alias, the skill still gets the real folder's name, `deck`.
  assert.deepEqual(await install(join(root, 'mine/alias')), { ok: true, dir: join(user, 'deck') });
  const refusals: [unknown, string][] = [
    [deck, 'A skill named "deck" is already installed'],
    ['mine/deck', 'Path must be absolute'],
    [undefined, 'Path must be absolute'],
    [join(root, 'gone'), 'Directory does not exist or is not accessible'],
    [join(deck, 'SKILL.md'), 'Not a directory'],
    ['/', 'System directory not allowed'],
    [join(root, 'mine/plain'), 'Directory does not contain a SKILL.md file'],
  ];
  for (const [path, error] of refusals) assert.deepEqual(await install(path), { ok: false, error });
  const odd = await installFromTarget({ source: 'disk' }, user, 'skill');
  assert.deepEqual(odd, { ok: false, error: 'Invalid install source' });

  const missing = { ok: false, status: 404, error: 'Not found in user-installed items' };
  // `deck` is still installed here, so an id that merely begins with its name must not remove it.
  assert.deepEqual(await uninstall('deck:one'), missing);
  assert.deepEqual(await uninstall('shipped'), {
    ok: false,
    status: 403,
    error: 'Cannot uninstall built-in items',
  });
  assert.deepEqual(await uninstall('deck'), { ok: true });
  // The second attempt finds nothing, which proves that the first one took the link away.
  assert.deepEqual(await uninstall('deck'), missing);
  assert.deepEqual(await readdir(user), ['.keep']);
  // The user's own folder must survive: removal unlinks and never follows the link.
  assert.equal(await readFile(join(deck, 'SKILL.md'), 'utf8'), SKILL);
});
