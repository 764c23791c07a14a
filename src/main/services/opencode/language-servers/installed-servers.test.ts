import { chmodSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { KNOWN_LANGUAGE_SERVERS } from '../../../../domain/language-tools/known-language-servers.ts';
import { installedOnHost } from './installed-servers.ts';
import { LanguageServerInventory } from './language-server-inventory.ts';

function write(path: string, mode = 0o755): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, '');
  chmodSync(path, mode);
}

test('a server is installed once the engine can start it', () => {
  const [cache, programs] = [temporaryFolder(), temporaryFolder()];
  const installed = () =>
    KNOWN_LANGUAGE_SERVERS.filter(server => installedOnHost(server, { cache }, `:${programs}`)).map(
      ({ id }) => id,
    );
  write(join(programs, 'gopls'), 0o644);
  write(join(cache, 'packages/pyright/node_modules/.bin/pyright'));
  write(join(cache, 'bin/clangd_18/LICENSE'));
  expect(installed()).toEqual([]);

  write(join(programs, 'gopls'));
  write(join(programs, 'rust-analyzer'));
  write(join(cache, 'bin/vscode-eslint/server/out/eslintServer.js'), 0o644);
  write(join(cache, 'packages/@vue/language-server/node_modules/.bin/vue-language-server'));
  write(join(cache, 'packages/pyright/node_modules/.bin/pyright-langserver'));
  write(join(cache, 'bin/clangd_18/bin/clangd'));
  write(join(cache, 'bin/jdtls/plugins/org.eclipse.equinox.launcher_1.6.jar'), 0o644);
  write(join(cache, 'bin/zls'));
  expect(installed()).toEqual([
    ...['eslint', 'vue', 'pyright', 'gopls', 'zls', 'clangd', 'jdtls', 'rust'],
  ]);
});

test('the inventory looks again when it has grown old or the cache has changed', () => {
  const cache = temporaryFolder();
  const tinymist = KNOWN_LANGUAGE_SERVERS.filter(({ id }) => id === 'tinymist');
  let now = 0;
  const inventory = new LanguageServerInventory({ cache }, 5000, () => now);
  const isInstalled = () => tinymist.some(inventory.installed);

  expect(isInstalled()).toBe(false);
  write(join(cache, 'bin/tinymist'));
  expect(isInstalled()).toBe(false);
  now = 5000;
  expect(isInstalled()).toBe(true);
  rmSync(join(cache, 'bin/tinymist'));
  inventory.invalidate();
  expect(isInstalled()).toBe(false);
});
