import { expect, test } from 'vitest';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import type { RemoteControlEvent, RemoteDevice } from '../../domain/computers/remote-control.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import { activeState, device, peerView } from './peers.fixture.ts';
import { PEER_REFRESH_MS } from './peers-controller.ts';

const desk = device('desk');
const lab = device('lab');

async function opened(...others: readonly RemoteDevice[]) {
  const window = await startScriptedWindow({
    'remoteControl.state': activeState(...others),
    'remoteControl.outcomes': [],
    'remoteControl.open': (id: string) => peerView(id),
  });
  const { app, events } = window;
  await expect.poll(() => app.store.get().peers.state.status).toBe('active');
  const told = (event: RemoteControlEvent) => events.emit({ port: 'remoteControl', event });
  return { ...window, told, peers: app.peers, shown: () => app.store.get() };
}

test('what is told while the state is read is newer than the answer', async () => {
  const { app, answers, hold, told, shown } = await opened(desk);
  answers['remoteControl.outcomes'] = [];
  const answer = hold('remoteControl.state');
  const starting = app.peers.start();
  told({ type: 'state', state: activeState(lab) });
  answer(activeState(desk));
  await starting;
  expect(shown().peers.state.devices.map(({ id }) => id)).toEqual(['here', 'lab']);
});

test('a window learns of the changes whose end is still open', async () => {
  const outcome = {
    deviceId: 'desk',
    chatId: 'c1',
    method: 'chat.send',
    state: 'unknown',
  } as const;
  const { app, answers, told, shown } = await opened(desk);
  answers['remoteControl.outcomes'] = ['a', 'b'].map(requestId => ({ ...outcome, requestId }));
  const starting = app.peers.start();
  told({ type: 'outcome', outcome: { ...outcome, requestId: 'a', state: 'done' } });
  await starting;
  expect(Object.keys(shown().peers.outcomes)).toEqual(['b']);
});

test('a failure is shown only to a user who is still there', async () => {
  const { peers, answers, hold, toasts } = await opened(desk, lab);
  const late = hold('remoteControl.open');
  peers.openChat('desk', 'c1');
  answers['remoteControl.open'] = peerView('lab');
  peers.select('lab');
  late(new VerdalError('remote-control-timeout'));
  await new Promise(setImmediate);
  expect(toasts).toEqual([]);
  answers['remoteControl.open'] = new VerdalError('remote-control-timeout');
  peers.openChat('desk', 'c1');
  await expect.poll(() => toasts).toMatchObject([{ errorCode: 'remote-control-timeout' }]);
});

test('a chat whose computer is gone is left', async () => {
  const { peers, told, shown } = await opened(desk, lab);
  peers.openChat('desk', 'c1');
  expect(shown().ui.view).toBe('peer');
  told({ type: 'state', state: activeState(lab) });
  expect(shown()).toMatchObject({ peers: { selected: null, active: null }, ui: { view: 'task' } });
});

test('only computers that can be reached are read ahead, and only when it is time', async () => {
  const away = [device('asleep', { presence: 'sleeping' }), device('web', { platform: 'web' })];
  const { peers, told, argumentsOf } = await opened(desk, lab, ...away);
  const read = () => argumentsOf('remoteControl.open').map(([id]) => id);
  await expect.poll(read).toEqual(['desk', 'lab']);
  await new Promise(setImmediate);
  told({ type: 'view', view: peerView('desk', { snapshotAt: 1 }) });
  told({ type: 'view', view: peerView('lab', { snapshotAt: 2 }) });
  peers.prefetch();
  peers.prefetch(true, 1 + PEER_REFRESH_MS);
  expect(read()).toEqual(['desk', 'lab', 'desk']);
});

test('a chat that was made over there opens, unless the user has gone elsewhere', async () => {
  const { peers, hold, shown } = await opened(desk, lab);
  const outcome = { requestId: 'r', deviceId: 'desk', chatId: 'c1', method: 'chat.create' };
  for (const goes of [true, false]) {
    const made = hold('remoteControl.createChat');
    peers.select('desk');
    const creating = peers.createChat('desk', 'c1', 'Go on');
    if (goes) peers.select('lab');
    made({ ...outcome, state: 'done', createdChatId: 'c2' });
    await creating;
    expect(shown().peers.active).toEqual(goes ? null : { deviceId: 'desk', chatId: 'c2' });
  }
});
