import { expect, test } from 'vitest';
import { chat } from '../../../test/support/records/chat-records.ts';
import { routerLink, server } from '../../../test/support/records/server.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import type { TaskSettings } from '../../domain/tasks/task-settings.ts';
import { desktopCapabilities } from '../ports/capabilities.ts';

const LINKED = { router: routerLink('linked') };
const SERVERS = [
  server({ id: 'own', ...LINKED }),
  server({ id: 'other', ...LINKED }),
  server({ id: 'away', ...LINKED, status: 'disconnected' }),
  server({ id: 'bare' }),
  server({ id: 'cloud', kind: 'cloud' }),
];
const HOME = { connectionId: 'own', directory: '/site' };
const MOVED = { path: '/site', name: 'Site', mode: 'rw', createdAt: 0, updatedAt: 0, remote: HOME };
const targetOn = (connectionId: string) => ({ kind: 'remote', connectionId, directory: '/new' });

async function openDraft(draft: Partial<TaskSettings> = {}, localPlace = true) {
  const host = await startScriptedWindow(
    {
      'remote.list': SERVERS,
      'remote.defaultTarget': targetOn,
      'settings.load': { projects: [MOVED] },
      'agent.listChats': [chat('a')],
    },
    { ...desktopCapabilities('linux'), localPlace },
  );
  const { store, draft: placement } = host.app;
  store.patch(({ draftSettings }) => ({ draftSettings: { ...draftSettings, ...draft } }));
  return { ...host, store, placement, place: () => store.get().draftSettings.executionTarget };
}

test('a new task goes to a server with its folder, and comes back to this computer', async () => {
  const folders = [{ path: '/notes', mode: 'rw' }] as const;
  const { placement, place, store, argumentsOf } = await openDraft({
    modelId: 'm',
    projectId: undefined as never,
    folders,
  });
  await placement.chooseDraftPlace('own', '/notes');
  expect(argumentsOf('remote.defaultTarget')).toEqual([['own', '/notes']]);
  expect(store.get().draftSettings).toMatchObject({ modelId: 'tarn/m', folders });
  expect(place()).toEqual(targetOn('own'));
  await placement.chooseDraftPlace('');
  expect(place()).toEqual({ kind: 'local' });
});

test.each([
  ['that is away', 'away', 'remote-server-disconnected'],
  ['that is no longer known', 'gone', 'remote-server-disconnected'],
  ['without models', 'bare', 'remote-router-models-unavailable'],
  ['whose budget nobody has agreed to', 'cloud', 'remote-cloud-budget-review-required'],
])('a server %s is refused', async (_, id, code) => {
  const { placement, place } = await openDraft();
  const before = place();
  await expect(placement.chooseDraftPlace(id)).rejects.toThrow(code);
  expect(place()).toEqual(before);
});

test('a project that lives on a server is worked on nowhere else', async () => {
  const draft = { projectId: undefined as never, projectPath: '/site' };
  const { placement, place } = await openDraft({
    ...draft,
    executionTarget: { kind: 'remote', ...HOME },
  });
  await placement.chooseDraftPlace('');
  await placement.chooseDraftPlace('other');
  expect(place()).toEqual({ kind: 'remote', ...HOME });
});

test('only the last choice counts, and none that the user has left', async () => {
  const { placement, place, store, answers } = await openDraft();
  const before = place();
  const slow = Promise.withResolvers<unknown>();
  answers['remote.defaultTarget'] = (id: string) => (id === 'own' ? slow.promise : targetOn(id));
  const left = placement.chooseDraftPlace('own');
  store.patch({ activeChatId: 'a' });
  const overtaken = placement.chooseDraftPlace('own');
  store.patch({ activeChatId: null });
  expect(place()).toEqual(before);
  await placement.chooseDraftPlace('other');
  slow.resolve(targetOn('own'));
  await Promise.all([left, overtaken]);
  expect(place()).toEqual(targetOn('other'));
});

test('where this computer runs no tasks, a new one is given to the first server that can', async () => {
  const { place, store, app } = await openDraft({}, false);
  await expect.poll(place).toEqual(targetOn('own'));
  app.chats.newChat();
  await expect.poll(place).toEqual(targetOn('own'));
  expect(store.get().draftSettings.folders).toEqual([]);
});
