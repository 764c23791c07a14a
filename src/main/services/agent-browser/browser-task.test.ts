import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { type BrowsingTask, routeOf } from './browser-task.ts';

const PROXY = { port: 8080, token: 'secret' };
const BY_PROXY = { port: 8080, user: 'tarn', password: 'secret' };

test.each<
  readonly [
    string,
    TaskSettings['isolation'],
    TaskSettings['network']['mode'],
    BrowsingTask['proxy'],
    readonly unknown[],
  ]
>([
  ['no isolation', 'none', 'full', null, ['system', 'system', 'system', 'direct']],
  ['no isolation, and a proxy', 'none', 'full', PROXY, [BY_PROXY, 'direct', 'direct', 'direct']],
  ['a sandbox', 'process', 'full', PROXY, [BY_PROXY, BY_PROXY, BY_PROXY, 'direct']],
  ['a sandbox without its proxy', 'process', 'full', null, [...refused(), 'direct']],
  ['no network', 'none', 'off', PROXY, [...refused(), 'direct']],
])(
  'with %s a page reaches sites, this computer and the servers of its task on their roads',
  (_, isolation, mode, proxy, roads) => {
    const network = { ...DEFAULT_TASK_SETTINGS.network, mode };
    const task: BrowsingTask = {
      chatId: 'chat',
      settings: { ...DEFAULT_TASK_SETTINGS, isolation, network },
      proxy,
      serverOrigins: () => ['nonsense', 'http://localhost:3000'],
      assertCurrent() {},
      async approve() {},
      resolveFile: async file => file,
    };
    const places = [
      'https://example.org/',
      'http://127.0.0.1:9000/',
      'https://localhost:3000/',
      'ws://[::1]:3000/live',
    ];
    expect(places.map(place => routeOf(task, new URL(place)))).toEqual(roads);
  },
);

function refused() {
  return ['refused', 'refused', 'refused'];
}
