import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { createCore } from './create-core.ts';
import type { ShellPlatform } from './shell-platform.ts';

test('a core answers until it begins to close, and closes its database', async () => {
  const { platform, folder } = testPlatform();
  const core = await createCore(platform);
  expect(await core.dispatch('update.state', [])).toMatchObject({ installing: false });
  const closed = Promise.all([core.shutdown(), core.shutdown()]);
  await expect(core.dispatch('update.state', [])).rejects.toThrow('application-closing');
  await expect(core.attachFiles([])).rejects.toThrow('application-closing');
  await closed;
  expect(isClosed(folder)).toBe(true);
});

test('what was built before a service failed is closed again', async () => {
  const { platform, folder } = testPlatform({
    get localExecution(): boolean {
      throw new Error('no such computer');
    },
  });
  await expect(createCore(platform)).rejects.toThrow('no such computer');
  expect(isClosed(folder)).toBe(true);
  expect(readFileSync(join(folder, 'verdal.log'), 'utf8')).toContain('start: Tarn Verdal 1.2.3');
});

/** The last connection takes the write-ahead log with it. */
function isClosed(folder: string): boolean {
  const database = join(folder, 'verdal.sqlite');
  return existsSync(database) && !existsSync(`${database}-wal`);
}

function testPlatform(changes: Partial<ShellPlatform> = {}) {
  const folder = temporaryFolder();
  const platform: ShellPlatform = {
    os: 'linux',
    packaged: false,
    localExecution: true,
    version: '1.2.3',
    appPath: folder,
    resourcesPath: folder,
    path: () => folder,
    relaunch() {},
    async openExternal() {},
    emit() {},
    focused: () => false,
    showWindow() {},
  };
  return {
    folder,
    platform: Object.defineProperties(platform, Object.getOwnPropertyDescriptors(changes)),
  };
}
