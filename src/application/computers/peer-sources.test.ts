import { expect, onTestFinished, test, vi } from 'vitest';
import { scheduledTask } from '../../../test/support/records/scheduled-task.ts';
import { server } from '../../../test/support/records/server.ts';
import type { ScheduledTask } from '../../domain/schedules/scheduled-tasks.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import { INITIAL_APP_STATE } from '../app/app-state.ts';
import { AppStore } from '../app/app-store.ts';
import { type PeerSourceClient, PeerSources } from './peer-sources.ts';
import { activeState, device, peerView } from './peers.fixture.ts';

function opened() {
  const store = new AppStore(INITIAL_APP_STATE);
  const sources = new PeerSources(store);
  onTestFinished(() => sources.dispose());
  const lists = vi.fn(
    async (deviceId: string): Promise<readonly ScheduledTask[]> => [scheduledTask(deviceId)],
  );
  const search = vi.fn(async (deviceId: string, query: string) => [
    { chatId: deviceId, messageId: query, role: 'user' as const, snippet: query },
  ]);
  const disposed: string[] = [];
  const remote = { servers: [] as readonly RemoteConnectionInfo[] };
  sources.install(
    deviceId =>
      ({
        scheduled: { list: () => lists(deviceId) },
        remote: { list: async () => remote.servers, jobs: async () => [{ id: 'job' }] },
        agent: { search: (query: string) => search(deviceId, query) },
        dispose: () => disposed.push(deviceId),
      }) as unknown as PeerSourceClient,
  );
  const patch = (change: Partial<ReturnType<typeof store.get>['peers']>) =>
    store.patch(({ peers }) => ({ peers: { ...peers, ...change } }));
  patch({
    state: activeState(device('desk'), device('lab')),
    views: { desk: peerView('desk'), lab: peerView('lab') },
  });
  const names = () =>
    Object.entries(store.get().sources).map(([id, { tasks }]) => [id, tasks[0]?.name]);
  return { store, sources, lists, search, disposed, patch, names, remote };
}

test('shows what each computer has, also of one that sleeps by now', async () => {
  const { sources, lists, patch, names } = opened();
  await sources.refresh();
  patch({ state: activeState(device('desk', { presence: 'sleeping' }), device('lab')) });
  lists.mockRejectedValueOnce(new Error('away'));
  await sources.refresh(true);
  expect(lists.mock.calls.flat()).toEqual(['desk', 'lab', 'lab']);
  expect(names()).toEqual([
    ['desk', 'desk'],
    ['lab', 'lab'],
  ]);
});

test('keeps the jobs of a server that another computer has lost sight of, and forgets those of one that it has removed', async () => {
  const { store, sources, remote } = opened();
  const jobs = () => store.get().sources.desk?.jobs.map(({ connectionId }) => connectionId);
  remote.servers = [server({ id: 'attic' }), server({ id: 'cellar' })];
  await sources.refresh();
  expect(jobs()).toEqual(['attic', 'cellar']);
  remote.servers = [server({ id: 'attic', status: 'disconnected' })];
  await sources.refresh(true);
  expect(jobs()).toEqual(['attic']);
});

test('forgets a computer that may no longer be driven, whatever it still answers', async () => {
  const { sources, lists, disposed, patch, names } = opened();
  const { promise, resolve } = Promise.withResolvers<readonly ScheduledTask[]>();
  lists.mockReturnValueOnce(promise);
  const reading = sources.refresh();
  patch({ views: { desk: peerView('desk', { level: 'view' }), lab: peerView('lab') } });
  resolve([scheduledTask('late')]);
  await reading;
  expect(names()).toEqual([['lab', 'lab']]);
  expect(disposed).toEqual(['desk']);
  expect(() => sources.client('desk')).toThrow('remote-control-peer-unreachable');
});

test('keeps the hits of the newest search only', async () => {
  const { store, sources, search } = opened();
  const { promise, resolve } = Promise.withResolvers<never[]>();
  search.mockReturnValueOnce(promise);
  const first = sources.search('old');
  await sources.search(' new ');
  resolve([]);
  await first;
  const hits = () => Object.values(store.get().sources).map(source => source.hits[0]?.snippet);
  expect(hits()).toEqual(['new', 'new']);
  await sources.search('');
  expect(hits()).toEqual([undefined, undefined]);
});
