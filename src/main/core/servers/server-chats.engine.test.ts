import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { taskScript } from '../../../../stand-ins/router/script.ts';
import {
  FILE_MADE,
  GROWING,
  makeFile,
  NEVER_ENDS,
  PATIENCE,
  partsOf,
  type SignedIn,
  signedIn,
} from '../../../../test/support/servers/tasks-on-servers.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import type { RemoteConnectionInfo } from '../../../domain/servers/remote-connections.ts';
import type { TerminalTab } from '../../../domain/terminals/terminal-tab.ts';

test('a task runs on a server that is connected directly, and is steered from here', async () => {
  const profile = await signedIn(taskScript([...FILE_MADE, NEVER_ENDS]));
  const { core, call, chatOf, feedOf, printed } = profile;
  const { connectionId, server } = await enrolledServer(profile);
  const id = await makeFile(profile, connectionId);

  const root = await call<string>('files.workFolderPath', id);
  const made = `${root}made.txt`;
  await call('files.write', made, 'written here\n');
  const terminal = await call<TerminalTab>('terminal.open', id, 100, 30);
  await call('terminal.write', terminal.id, 'stty size; cat made.txt\r');
  await expect.poll(() => printed(terminal.id), PATIENCE).toMatch(/30 100\r\nwritten here\r\n/);
  await call('terminal.close', terminal.id);
  expect(await call('files.read', made)).toMatchObject({ text: 'written here\n' });
  expect(await call('git.changes', root)).toMatchObject({ changes: [{ path: 'made.txt' }] });
  expect(await call('agent.taskChanges', id)).toMatchObject({ folders: [{ root }] });
  expect(await call('servers.list', id)).toEqual([]);
  expect(await call('remote.browserView', id)).toMatchObject({ status: 'closed' });

  const { settings } = chatOf(id) ?? {};
  const place = settings?.executionTarget;
  await call('agent.updateSettings', id, { ...settings, approvals: 'auto' });
  expect(chatOf(id)).toMatchObject({ remotePolicy: 'verified', settings: { approvals: 'auto' } });
  const sessions = await call<readonly { id: string }[]>(
    'remote.sessions',
    connectionId,
    place?.kind === 'remote' && place.directory,
  );
  expect(sessions).toHaveLength(1);
  expect(await call('remote.attach', settings, sessions[0]?.id)).toMatchObject({ id });

  await call('agent.send', id, 'And another', []);
  await expect.poll(() => partsOf(feedOf(id)).at(-1), PATIENCE).toMatchObject(GROWING);
  expect(chatOf(id)?.status).toBe('running');
  const requestId = `chat_req_${'0b'.repeat(16)}`;
  const waiting = await call<ChatRecord>('agent.startChat', settings, 'After it', [], requestId);
  expect(waiting.status).toBe('running');
  await call('agent.stop', waiting.id);
  expect(chatOf(waiting.id)?.status).toBe('stopped');
  expect(feedOf(waiting.id)).toMatchObject([{ role: 'user', text: 'After it' }]);
  await call('agent.remove', waiting.id);
  await call('agent.stop', id);
  expect(chatOf(id)?.status).toBe('stopped');
  // Nobody waits for the preview servers of a chat that is gone.
  server.cause({ operation: 'servers.list', what: 'silent' });
  await call('agent.remove', id);
  expect(await call('agent.listChats')).toEqual([]);
  await core.shutdown();
});

test('the folder of a task goes to the server with it, and comes back with the work in it', async () => {
  const [folder, parent] = [temporaryFolder(), temporaryFolder()];
  writeFileSync(join(folder, 'notes.md'), 'mine');
  const asked: unknown[] = [];
  const picks = [folder, parent];
  const profile = await signedIn(taskScript(FILE_MADE), {
    messageBox: async ({ detail }) => asked.push(detail) - 1,
    openDialog: async () => picks.splice(0, 1),
  });
  const { core, call } = profile;
  const { connectionId } = await enrolledServer(profile);
  await call('sandbox.pickFolder');
  const id = await makeFile(profile, connectionId, { folders: [{ path: folder, mode: 'rw' }] });
  expect(asked).toEqual([expect.stringContaining(folder)]);
  expect(await call('remote.downloadProject', id)).toBe(true);
  const [copy = ''] = readdirSync(parent);
  expect(readdirSync(join(parent, copy)).toSorted()).toEqual(['made.txt', 'notes.md']);
  expect(readdirSync(folder)).toEqual(['notes.md']);
  await core.shutdown();
});

/** With the id by which the application knows it. */
async function enrolledServer({ core, router, call }: SignedIn) {
  const { server } = await router.enrolServer();
  core.onLoaded();
  const listed = () => call<readonly RemoteConnectionInfo[]>('remote.list');
  await expect
    .poll(listed, PATIENCE)
    .toMatchObject([{ status: 'connected', router: { status: 'linked', error: null } }]);
  return { server, connectionId: (await listed())[0]?.id ?? '' };
}
