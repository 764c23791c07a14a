import { expect, test } from 'vitest';
import { accountServerSchema } from '../../src/domain/servers/account-servers.ts';
import { PATIENCE_MS } from '../../test/support/patience.ts';
import { trust } from '../../test/support/servers/trust.ts';
import { temporaryFolder } from '../../test/support/temporary-folder.ts';
import { startStandInRouter } from './start.ts';

test('an enrolled server and a workspace outlive the router, and both end with their keys', async () => {
  const folder = temporaryFolder();
  const first = await startStandInRouter({ folder });
  const { key } = first.issueKey();
  const { serverId } = await first.enrolServer();
  await first[Symbol.asyncDispose]();

  await using router = await startStandInRouter({ folder });
  trust(await router.certificate());
  const ask = async (method: string, path: string, bearer = key) => {
    const headers = { authorization: `Bearer ${bearer}` };
    const answer = await fetch(`${router.secureUrl}${path}`, { method, headers });
    return { status: answer.status, body: await answer.json() };
  };
  const list = async () => (await ask('GET', '/app/v1/servers')).body.data;
  const [listed] = await list();
  expect(accountServerSchema.parse(listed).id).toBe(serverId);
  const { body: credential } = await ask('POST', `/app/v1/servers/${serverId}/redeem`);
  expect(credential).toMatchObject(listed);
  expect((await ask('GET', '/v1/key', credential.tarnKey)).body.data.id).toBe(listed.keyId);

  const made = await ask('POST', '/app/v1/workspaces');
  expect(made.body.state).toBe('creating');
  const workspace = async () => (await ask('GET', '/app/v1/workspaces')).body.data[0];
  const state = async () => (await workspace())?.state;
  await expect.poll(state, { timeout: PATIENCE_MS }).toBe('running');
  expect((await list())[1]).toMatchObject({
    workspaceId: made.body.id,
    address: made.body.address,
  });
  await router.putWorkspace('sleeping');
  expect((await ask('POST', '/app/v1/workspaces')).body.state).toBe('waking');
  expect((await ask('DELETE', `/app/v1/workspaces/${made.body.id}`)).status).toBe(200);

  expect((await ask('DELETE', `/app/v1/servers/${serverId}`)).status).toBe(200);
  expect((await ask('DELETE', `/app/v1/servers/${serverId}`)).status).toBe(404);
  expect((await ask('GET', '/v1/key', credential.tarnKey)).status).toBe(401);
  expect([await list(), await workspace()]).toEqual([[], undefined]);
});
