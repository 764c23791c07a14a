/** Whoever writes a folder can write its repository too: nothing that it names may ever run. */
import { chmodSync, chownSync, existsSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import {
  repositoryAt,
  type TestRepository,
  testRepository,
  withoutUserSettings,
} from '../../../../test/support/test-repository.ts';
import { checkoutBranch, createBranch, repoBranches } from './branches.ts';
import { commitFiles } from './commit-files.ts';
import { fileDiff, repoChanges } from './repository-changes.ts';

beforeEach(() => withoutUserSettings());

interface Trap {
  /** A program that leaves a trace when it runs. */
  readonly program: string;
  readonly repository: TestRepository;
}

/** Each names a program, which is told by which setting it runs. */
const SETTINGS = [
  'core.fsmonitor',
  'core.pager',
  'core.editor',
  'core.askPass',
  'core.sshCommand',
  'pager.status',
  'diff.external',
  'diff.x.command',
  'diff.x.textconv',
  'merge.x.driver',
  'alias.status',
  'alias.checkout',
  'credential.helper',
  'gpg.program',
  'hook.x.command',
];

test.each<[name: string, set: (trap: Trap) => void]>([
  [
    'its configuration',
    ({ program, repository: { git, write } }) => {
      for (const name of SETTINGS) git('config', name, `${program} ${name}`);
      write({ '.gitattributes': '* diff=x merge=x\n' });
    },
  ],
  [
    'an included file',
    ({ program, repository }) => {
      repository.write({ 'more.config': `[core]\n\tfsmonitor = "${program}"\n` });
      repository.git('config', 'include.path', '../more.config');
    },
  ],
  [
    "the working copy's own configuration",
    ({ program, repository }) => {
      repository.git('config', 'extensions.worktreeConfig', 'true');
      repository.git('config', '--worktree', 'core.fsmonitor', program);
    },
  ],
  [
    'its hooks',
    ({ program, repository: { root, git } }) => {
      const hooks = join(root, 'hooks');
      git('config', 'core.hooksPath', hooks);
      for (const place of [hooks, join(root, '.git/hooks')]) plantHooks(place, program);
    },
  ],
  [
    'a submodule',
    ({ program, repository }) => {
      const module = testRepository({ inner: '1\n' }, join(repository.root, 'module'));
      repository.git('-c', 'advice.addEmbeddedRepo=false', 'add', 'module');
      repository.git('commit', '--quiet', '--message=Module');
      module.write({ inner: '2\n' });
      module.git('config', 'core.fsmonitor', program);
    },
  ],
  [
    'a remote for what is missing',
    ({ program, repository: { git } }) => {
      git('config', 'extensions.partialClone', 'origin');
      git('config', 'remote.origin.promisor', 'true');
      git('config', 'remote.origin.url', `ext::${program}`);
      git('config', 'remote.origin.uploadpack', program);
      git('config', 'protocol.ext.allow', 'always');
    },
  ],
  [
    "variables of the application's own environment",
    ({ program }) => {
      vi.stubEnv('GIT_CONFIG_COUNT', '1');
      vi.stubEnv('GIT_CONFIG_KEY_0', 'core.fsmonitor');
      vi.stubEnv('GIT_CONFIG_VALUE_0', program);
      vi.stubEnv('GIT_EXTERNAL_DIFF', program);
      vi.stubEnv('GIT_DIR', '/nowhere');
    },
  ],
])('runs no program for %s', async (_, set) => {
  const traces = temporaryFolder();
  const repository = prepared(traces);
  set({ program: join(traces, 'program'), repository });
  const { root } = repository;

  expect((await repoChanges(root))?.changes).toContainEqual(
    expect.objectContaining({ path: 'a', additions: 1 }),
  );
  await fileDiff(root, 'a');
  await createBranch(root, 'new', null);
  await commitFiles(root, 'Commit', ['a']);
  await checkoutBranch(root, 'other');
  await createBranch(root, 'newer', 'main');
  expect(await repoBranches(root)).toMatchObject({ current: 'newer' });

  expect(existsSync(join(traces, 'ran'))).toBe(false);
});

test('plain git would run them', () => {
  const traces = temporaryFolder();
  const { git } = prepared(traces);
  git('config', 'core.fsmonitor', join(traces, 'program'));
  git('status');
  expect(existsSync(join(traces, 'ran'))).toBe(true);
});

test('runs no filter, and writes nothing that would have to pass through one', async () => {
  const traces = temporaryFolder();
  const { root, git, write } = prepared(traces);
  write({ '.gitattributes': '* filter=x diff=x\n' });
  for (const way of ['clean', 'smudge', 'process']) {
    git('config', `filter.x.${way}`, join(traces, 'program'));
  }
  write({ b: 'touched\n' });

  expect((await repoChanges(root))?.changes.map(({ path }) => path)).toContain('b');
  await fileDiff(root, 'b');
  await expect(commitFiles(root, 'Commit', ['b'])).rejects.toThrow('git-config-refused');
  await expect(checkoutBranch(root, 'other')).rejects.toThrow('git-config-refused');
  await createBranch(root, 'new', null);

  expect(existsSync(join(traces, 'ran'))).toBe(false);
});

test("runs the filters of the user's own settings, and keeps what they put beside the objects", async () => {
  const filter = join(temporaryFolder(), 'filter');
  const script = `#!/bin/sh
kept="$(git rev-parse --git-common-dir)/large"
mkdir -p "$kept"
cat > "$kept/$1"
echo pointer`;
  writeFileSync(filter, script);
  chmodSync(filter, 0o755);
  withoutUserSettings(`[filter "large"]\n\tclean = "${filter} %f"\n\trequired = true\n`);
  const { root, git, write } = testRepository({ '.gitattributes': '*.bin filter=large\n' });
  for (const file of ['a.bin', 'b.bin']) {
    write({ [file]: 'a lot' });
    await commitFiles(root, 'Large', [file]);
    expect(git('cat-file', 'blob', `HEAD:${file}`)).toBe('pointer');
  }
  expect(readdirSync(join(root, '.git/large'))).toStrictEqual(['a.bin', 'b.bin']);

  rmSync(filter);
  write({ 'c.bin': 'a lot' });
  await expect(commitFiles(root, 'Large', ['c.bin'])).rejects.toThrow(
    "clean filter 'large' failed",
  );
});

test.runIf(process.getuid?.() === 0)(
  'refuses what belongs to another user, as git does',
  async () => {
    const { root } = testRepository({ a: '1\n' });
    chownSync(root, 1234, 1234);
    await expect(repoChanges(root)).rejects.toThrow('git-dubious-ownership');
  },
);

/** With a change, a second branch, and a program that must not run. */
function prepared(traces: string): TestRepository {
  const program = join(traces, 'program');
  writeFileSync(program, `#!/bin/sh\necho "$@" >> "${traces}/ran"\nexit 0\n`);
  chmodSync(program, 0o755);
  const repository = testRepository({ a: '1\n', b: '1\n' });
  repository.git('branch', 'other');
  repository.write({ a: '1\n2\n' });
  return repository;
}

function plantHooks(folder: string, program: string): void {
  const names = [
    'post-checkout',
    'pre-commit',
    'post-commit',
    'commit-msg',
    'reference-transaction',
  ];
  const scripts = [...names, 'post-index-change'].map(name => [name, `#!/bin/sh\n${program}\n`]);
  repositoryAt(folder).write(Object.fromEntries(scripts));
  for (const [name = ''] of scripts) chmodSync(join(folder, name), 0o755);
}
