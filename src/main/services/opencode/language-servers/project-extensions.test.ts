import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { projectExtensions } from './project-extensions.ts';

function write(...path: readonly [string, ...string[]]): void {
  mkdirSync(dirname(join(...path)), { recursive: true });
  writeFileSync(join(...path), '');
}

test('the files of a project tell its languages, those of its tools do not', async () => {
  const project = temporaryFolder();
  for (const file of ['src/Main.TS', 'Dockerfile', '.bashrc', 'a/b/c/d/e/x.go'])
    write(project, file);
  for (const file of ['node_modules/a.js', '.git/a.py', 'a/b/c/d/e/f/x.rs']) write(project, file);
  symlinkSync(project, join(project, 'link.lua'));

  const extensions = await projectExtensions([join(project, 'missing'), project, project]);
  expect([...extensions].toSorted()).toEqual(['.dockerfile', '.go', '.ts']);
});

test('a scan ends at its limit, with the nearest files seen', async () => {
  const project = temporaryFolder();
  for (const file of ['a.ts', 'sub/b.go']) write(project, file);
  expect([...(await projectExtensions([project], { entries: 2 }))]).toEqual(['.ts']);
});
