import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import { chat, question } from '../../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { closeGitWorker } from '../../git-worker/git-worker.ts';
import { Snapshots } from '../../snapshots/snapshots.ts';
import { preparedAgent } from '../prompt/fixtures/prepared-agent.ts';
import { RequestSnapshots } from './request-snapshots.ts';

afterAll(closeGitWorker);

test('a request whose snapshot is gone is not taken back to an earlier one', async () => {
  const { store } = openedStore();
  const snapshots = new Snapshots({ root: temporaryFolder(), ownFolders: [], log() {} });
  const { context } = preparedAgent(temporaryFolder(), store, { snapshots });
  const requests = new RequestSnapshots(context);
  const asking = chat('one');
  store.putChat(asking, null);
  const ids = Array.from({ length: 52 }, (_, number) => `request ${number}`);
  for (const id of ids) {
    await requests.take(asking);
    store.putMessage('one', question(id, id, Date.now()));
    await pause(2);
  }
  expect(ids.filter(id => requests.before('one', id) === null)).toEqual(['request 1', 'request 2']);
});
