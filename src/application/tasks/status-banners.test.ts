import { expect, test } from 'vitest';
import { routerModel } from '../../../test/support/agent/router-model.ts';
import { chat } from '../../../test/support/records/chat-records.ts';
import { server } from '../../../test/support/records/server.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../../domain/tasks/task-settings.ts';
import { type AppState, INITIAL_APP_STATE } from '../app/app-state.ts';
import { statusBanners } from './status-banners.ts';

const debt = { balance: -1, held: 0, available: -1 };
const quota = (remaining: number) => ({
  ...debt,
  freeQuota: { limit: 9, used: 9 - remaining, remaining, periodStart: '', resetsAt: '' },
});
const troubled = {
  router: { kind: 'offline' },
  balance: debt,
  sandbox: { kind: 'crashed', message: 'oom' },
} as const;
const closed = (...dismissedBanners: string[]) => ({
  ui: { ...INITIAL_APP_STATE.ui, dismissedBanners },
});

function inChat(fields: Partial<TaskSettings>): Partial<AppState> {
  const settings = { ...DEFAULT_TASK_SETTINGS, modelId: 'paid', ...fields };
  return { chats: [chat('c', { settings })], activeChatId: 'c' };
}

function onServer(kind: RemoteConnectionInfo['kind']): Partial<AppState> {
  return {
    ...inChat({ executionTarget: { kind: 'remote', connectionId: 's', directory: '/work' } }),
    remoteConnections: [server({ id: 's', kind })],
  };
}

test.each<[string, Partial<AppState>, string[]]>([
  ['all is well', inChat({}), []],
  ['a task here', troubled, ['offline', 'neg', 'sb:oom']],
  ['a task in the cloud', { ...troubled, ...onServer('cloud') }, ['offline', 'neg']],
  ['a task on a server', { ...troubled, ...onServer('supervisor') }, []],
  ['debt, with a free model', { balance: quota(1), ...inChat({ modelId: 'free' }) }, []],
  ['debt, its quota spent', { balance: quota(0), ...inChat({ modelId: 'free' }) }, ['neg']],
  ['debt, with a paid model', { balance: quota(1), ...inChat({}) }, ['neg']],
  [
    'closed, or for another cause',
    { ...troubled, ...closed('neg', 'sb:io') },
    ['offline', 'sb:oom'],
  ],
  ['a model that is gone', inChat({ modelId: 'old' }), ['model:old']],
  ['a catalogue that has not come yet', { ...inChat({}), models: [] }, []],
])('%s', (_, state, keys) => {
  const models = [routerModel('paid'), routerModel('free', { free: true })];
  const banners = statusBanners({ ...INITIAL_APP_STATE, models, ...state }, true);
  expect(banners.map(({ key }) => key)).toEqual(keys);
});
