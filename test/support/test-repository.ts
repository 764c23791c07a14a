/** A real repository for one test, made by the git program as a user would. */
import { execFileSync } from 'node:child_process';
import { mkdirSync, realpathSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { temporaryFolder } from './temporary-folder.ts';

export interface TestRepository {
  readonly root: string;
  git(...args: readonly string[]): string;
  write(files: Readonly<Record<string, string | Uint8Array>>): void;
}

/** Without the settings of whoever runs the test. */
export function withoutUserSettings(settings = ''): void {
  const file = join(temporaryFolder(), 'gitconfig');
  writeFileSync(file, settings);
  vi.stubEnv('GIT_CONFIG_GLOBAL', file);
  vi.stubEnv('GIT_CONFIG_NOSYSTEM', '1');
  onTestFinished(() => {
    vi.unstubAllEnvs();
  });
}

/** The files are committed, if there are any. */
export function testRepository(
  files: Readonly<Record<string, string>> = {},
  root = realpathSync(temporaryFolder()),
): TestRepository {
  mkdirSync(root, { recursive: true });
  const repository = repositoryAt(root);
  repository.git('init', '--quiet', '--initial-branch=main');
  repository.write(files);
  if (Object.keys(files).length > 0) {
    repository.git('add', '--all');
    repository.git('commit', '--quiet', '--message=First');
  }
  return repository;
}

export function repositoryAt(root: string): TestRepository {
  const identity = ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.test'];
  return {
    root,
    git: (...args) =>
      execFileSync('git', [...identity, ...args], { cwd: root, encoding: 'utf8' }).trimEnd(),
    write(files) {
      for (const [path, content] of Object.entries(files)) {
        mkdirSync(dirname(join(root, path)), { recursive: true });
        writeFileSync(join(root, path), content);
      }
    },
  };
}
