import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { testPlatform } from '../../../test/support/test-platform.ts';
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';
import {
  accountBindingIdentity,
  accountProfileId,
  serverBindingKey,
} from '../services/account/account-identity.ts';
import { readProfiles } from '../services/account/profiles.ts';
import { Store } from '../services/store/store.ts';
import { createCore } from './create-core.ts';
import { Lifetime, SHUTDOWN_ORDER } from './shutdown.ts';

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

test('each service has its step in the order of closing, and each step its service', async () => {
  const add = vi.spyOn(Lifetime.prototype, 'add');
  onTestFinished(() => add.mockRestore());
  const core = await createCore(testPlatform().platform);
  const names = add.mock.calls.flat().map(({ name }) => name);
  expect(names.toSorted()).toEqual(SHUTDOWN_ORDER.toSorted());
  await core.shutdown();
});

test('what was built before a service failed is closed again', async () => {
  const { platform, folder } = testPlatform({
    get switchProfile(): () => void {
      throw new Error('no such computer');
    },
  });
  await expect(createCore(platform)).rejects.toThrow('no such computer');
  expect(isClosed(folder)).toBe(true);
  expect(readFileSync(join(folder, 'verdal.log'), 'utf8')).toContain('start: Tarn Verdal 1.2.3');
});

test('a profile from before accounts and grants keeps its folders and gets its owner', async () => {
  const { platform, folder } = testPlatform({ switchProfile() {} });
  const account = ['https://router.test', 'ann@mail.test'] as const;
  const server = '0b9d7a1c-52e4-4f0a-9c3b-1234567890ab';
  const store = new Store(folder);
  const chat: ChatRecord = {
    id: 'chat_1',
    title: 'Reports',
    createdAt: 1,
    updatedAt: 1,
    pinned: false,
    folder: null,
    status: 'idle',
    settings: { ...DEFAULT_TASK_SETTINGS, folders: [{ path: '/reports', mode: 'rw' }] },
  };
  store.putChat(chat, null);
  store.setSetting('settings', { recentFolders: ['/photos', folder, '/reports'] });
  const key = serverBindingKey(accountBindingIdentity(...account), server);
  store.setSetting('enrolledServerConnections', { [key]: {} });
  store.close();

  const core = await createCore(platform);
  expect(await core.dispatch('folders.list', [])).toEqual(['/reports', '/photos']);
  await core.shutdown();
  expect(readProfiles(folder).legacyOwner).toBe(accountProfileId(...account));
});

/** The last connection takes the write-ahead log with it. */
function isClosed(folder: string): boolean {
  const database = join(folder, 'verdal.sqlite');
  return existsSync(database) && !existsSync(`${database}-wal`);
}
