import { expect, test } from 'vitest';
import { chat } from '../../../test/support/records/chat-records.ts';
import { server } from '../../../test/support/records/server.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import type { PeerChat } from '../../domain/computers/peer-views.ts';
import type { RemoteDevice } from '../../domain/computers/remote-control.ts';
import { drivenDevice } from './driven-device.ts';
import { peerProjects } from './peer-projects.ts';
import { activeState, device, peerView } from './peers.fixture.ts';
import { INITIAL_PEERS } from './peers-state.ts';

function peerChat(id: string, change: Partial<PeerChat> = {}): PeerChat {
  return { id, title: id, status: 'idle', updatedAt: 1, project: null, waiting: 0, ...change };
}

test.for<
  [why: string, change: Partial<RemoteDevice>, level: 'view' | 'drive' | null, driven: boolean]
>([
  ['drives', {}, 'drive', true],
  ['has not said yet what it allows', {}, null, true],
  ['works', { presence: 'busy' }, 'drive', true],
  ['lets itself only be watched', {}, 'view', false],
  ['sleeps', { presence: 'sleeping' }, 'drive', false],
  ['is off', { presence: 'offline' }, 'drive', false],
  ['no longer allows it', { hosting: false }, 'drive', false],
  ['is a browser', { platform: 'web' }, 'drive', false],
])('the screens of a computer that %s', ([, change, level, driven]) => {
  const state = activeState(device('desk', change));
  const views = { desk: peerView('desk', { level }) };
  const peers = { ...INITIAL_PEERS, state, views, selected: 'desk' };
  expect(drivenDevice(peers)?.id).toBe(driven ? 'desk' : undefined);
  expect(drivenDevice({ ...peers, selected: null })).toBe(undefined);
});

test('a project is on a server when all of its chats are on that one', () => {
  const chats = [
    peerChat('a', { project: 'site', server: 'one', updatedAt: 5 }),
    peerChat('b', { project: 'site', server: 'one' }),
    peerChat('c', { project: 'mixed', server: 'one', updatedAt: 9 }),
    peerChat('d', { project: 'mixed' }),
    peerChat('e'),
  ];
  expect(peerProjects(chats)).toEqual([
    { name: 'mixed', server: null, updatedAt: 9 },
    { name: 'site', server: 'one', updatedAt: 5 },
  ]);
});

test('a chat on a server opens here where this computer knows the server', async () => {
  const onServer = (address: string) =>
    peerChat(address, {
      title: 'Report',
      server: 'Shed',
      serverRef: { address, directory: '/work', sessionId: 's1' },
    });
  const chats = [onServer('https://known.test'), onServer('https://unknown.test')];
  const { app, toasts, argumentsOf } = await startScriptedWindow({
    'remoteControl.state': activeState(device('desk')),
    'remoteControl.outcomes': [],
    'remoteControl.open': (id: string) => peerView(id, { chats }),
    'remote.list': [server({ id: 'shed', address: 'https://known.test/' })],
    'remote.attach': chat('attached'),
    'agent.rename': undefined,
  });
  await expect.poll(() => app.store.get().peers.state.status).toBe('active');
  app.peers.onEvent({ type: 'view', view: peerView('desk', { chats }) });

  await app.openPeerChat('desk', 'https://unknown.test');
  expect(toasts).toMatchObject([{ params: { server: 'Shed', name: 'The desk' } }]);
  expect(app.store.get()).toMatchObject({ activeChatId: null, peers: { active: null } });

  await app.openPeerChat('desk', 'https://known.test');
  expect(app.store.get()).toMatchObject({ activeChatId: 'attached', peers: { active: null } });
  expect(argumentsOf('agent.rename')).toEqual([['attached', 'Report']]);
});
