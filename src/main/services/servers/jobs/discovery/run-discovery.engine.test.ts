import { expect, onTestFinished, test } from 'vitest';
import { PATIENCE_MS } from '../../../../../../test/support/patience.ts';
import { chatsOnServer } from '../../../../../../test/support/servers/chats-on-server.ts';
import { RemoteJobsService } from '../remote-jobs-service.ts';
import { RunDiscovery } from './run-discovery.ts';

const patience = { timeout: PATIENCE_MS };

test.each(['opencode', 'supervisor'] as const)(
  'a run on a server (%s) is one chat, which never returns once it is archived',
  async kind => {
    const place = await chatsOnServer(kind, [[{ say: 'All is quiet.' }]]);
    const { store, connectionId } = place;
    const jobs = jobsOn(place);
    const job = await jobs.create(connectionId, {
      name: 'Morning brief',
      prompt: 'Sum up the night',
      projectId: place.projectId,
      modelId: `tarn/${place.settings().modelId}`,
      approvalMode: 'auto',
      schedule: { kind: 'manual' },
      timezone: 'UTC',
      enabled: true,
    });
    await jobs.run(connectionId, job.id, job.revision);
    const discovery = discoveryOn(place);
    await expect
      .poll(async () => {
        await discovery.refresh();
        return store.listChats().map(({ title, status }) => ({ title, status }));
      }, patience)
      .toEqual([{ title: 'Morning brief', status: 'done' }]);
    const [chat] = store.listChats();
    const texts = store.listMessages(chat?.id ?? '').map(message => JSON.stringify(message));
    expect(texts.join()).toMatch(/Sum up the night.*All is quiet/);

    await place.start().archive(chat?.id ?? '', true);
    store.deleteSetting('remoteRunDiscoverySeen');
    await discoveryOn(place).refresh();
    expect(store.listChats()).toMatchObject([{ id: chat?.id, archivedAt: expect.any(Number) }]);
  },
);

test('what another device begins and deletes on the server comes and goes here', async () => {
  const place = await chatsOnServer('opencode');
  const { store, connections, connectionId, settings } = place;
  const target = settings().executionTarget;
  const directory = target?.kind === 'remote' ? target.directory : '';
  const { v2 } = await connections.clients(connectionId, directory);
  const { data: session } = await v2.session.create({ directory, title: 'From the train' });
  const discovery = discoveryOn(place);
  await discovery.refresh();
  expect(store.listChats()).toMatchObject([{ title: 'From the train' }]);
  await v2.session.delete({ sessionID: session?.id ?? '', directory });
  await discoveryOn(place).refresh();
  expect(store.listChats()).toEqual([]);
});

type Server = Awaited<ReturnType<typeof chatsOnServer>>;

function jobsOn({ store, connections }: Server): RemoteJobsService {
  return new RemoteJobsService({
    store,
    connections,
    claimLocalTask: () => {},
    ownerChanged: () => {},
  });
}

/** As after a start. */
function discoveryOn(place: Server): RunDiscovery {
  const { store, connections } = place;
  const discovery = new RunDiscovery({
    store,
    connections,
    jobs: jobsOn(place),
    agent: place.start(),
  });
  onTestFinished(() => discovery.stop());
  return discovery;
}
