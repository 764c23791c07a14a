import { existsSync, mkdirSync, renameSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { clearLanguageServerCache, languageServerCacheSize } from './downloaded-servers.ts';
import { languageServerRoots } from './language-server-roots.ts';

const DAY_MS = 86_400_000;

function write(path: string): string {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, 'server');
  return path;
}

/** When it was last read and last changed. */
function setAge(path: string, readDays: number, changedDays: number): void {
  const [read = 0, changed = 0] = [readDays, changedDays].map(days => Date.now() - days * DAY_MS);
  utimesSync(path, new Date(read), new Date(changed));
}

const isBusy = () => false;

test('only downloaded servers are counted and removed, in the caches of all environments', async () => {
  const roots = languageServerRoots(temporaryFolder());
  const [host = '', ...sandboxes] = roots.all.map(({ cache }) => cache);
  const servers = [
    write(join(host, 'packages/@vue/language-server/node_modules/.bin/vue')),
    write(join(host, 'bin/clangd_18.1.3/bin/clangd')),
    ...sandboxes.map(cache => write(join(cache, 'bin/zls'))),
  ];
  const others = [write(join(host, 'bin/clangdx')), write(join(host, 'packages/@vue/other/a'))];

  expect(await languageServerCacheSize(roots.all)).toBe(servers.length * 'server'.length);
  expect(await clearLanguageServerCache(roots.all, { isBusy })).toBe(servers.length);
  expect([...servers, ...others].filter(existsSync)).toEqual(others);
  expect(await languageServerCacheSize(roots.all)).toBe(0);
});

test('a server stays while any of its files is in use', async () => {
  const { host } = languageServerRoots(temporaryFolder());
  const unused = write(join(host.cache, 'bin/gopls'));
  const used = write(join(host.cache, 'bin/vscode-eslint/server.js'));
  setAge(unused, 40, 40);
  setAge(used, 1, 40);
  setAge(dirname(used), 40, 40);

  expect(await clearLanguageServerCache([host], { isBusy, unusedForMs: 30 * DAY_MS })).toBe(1);
  expect([unused, used].filter(existsSync)).toEqual([used]);
});

test('a task that starts meanwhile keeps the servers that are left', async () => {
  const { host } = languageServerRoots(temporaryFolder());
  const servers = ['gopls', 'texlab', 'zls'].map(name => write(join(host.cache, 'bin', name)));
  const answers = [false, true];

  const clearing = clearLanguageServerCache([host], { isBusy: () => answers.shift() ?? true });
  await expect(clearing).rejects.toMatchObject({ code: 'language-servers-busy' });
  expect(servers.filter(existsSync)).toHaveLength(2);
});

test('a link that an agent has put on the way leads the removal nowhere', async () => {
  const profile = temporaryFolder();
  const [process] = languageServerRoots(profile).all.slice(-1);
  const cache = process?.cache ?? '';
  write(join(cache, 'bin/gopls'));
  const [home, elsewhere] = [dirname(cache), join(profile, 'of-the-user')];
  renameSync(home, elsewhere);
  symlinkSync(elsewhere, home);

  const clearing = clearLanguageServerCache(process ? [process] : [], { isBusy });
  await expect(clearing).rejects.toMatchObject({ code: 'language-server-cache-unsafe' });
  expect(existsSync(join(elsewhere, 'opencode/bin/gopls'))).toBe(true);
});
