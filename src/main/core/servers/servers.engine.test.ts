import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { PATIENCE_MS } from '../../../../test/support/patience.ts';
import { startEngineServer } from '../../../../test/support/servers/engine-server.ts';
import { testVault } from '../../../../test/support/sign-in-device.ts';
import { testPlatform } from '../../../../test/support/test-platform.ts';
import type { StreamEvent } from '../../../domain/ports/port-events.ts';
import type { RemoteConnectionInfo } from '../../../domain/servers/remote-connections.ts';
import { createCore } from '../create-core.ts';

const PASSWORD = 'p4ssw0rd of the server';

test('a server stays connected over restarts, until the user disconnects it', async () => {
  const engine = await startEngineServer(PASSWORD);
  const told: StreamEvent[] = [];
  const { platform, folder } = testPlatform({
    secrets: { ...testVault(), plaintext: async () => false },
    emit: event => told.push(event),
  });
  const statuses = () =>
    told.flatMap(event => (event.port === 'remote' ? [event.connections[0]?.status] : []));

  const first = await createCore(platform);
  expect(await first.dispatch('remote.list', [])).toEqual([]);
  const input = {
    name: 'Engine',
    address: `http://127.0.0.1:${engine.port}`,
    username: 'opencode',
    password: PASSWORD,
    kind: 'opencode',
  };
  const added = (await first.dispatch('remote.add', [input])) as RemoteConnectionInfo;
  expect(added.status).toBe('connected');
  expect(statuses()).toEqual(['connecting', 'connected']);
  await first.shutdown();

  told.length = 0;
  const second = await createCore(platform);
  expect(await second.dispatch('remote.list', [])).toMatchObject([{ status: 'disconnected' }]);
  second.onLoaded();
  await expect.poll(statuses, { timeout: PATIENCE_MS }).toEqual(['connecting', 'connected']);
  await second.dispatch('remote.disconnect', [added.id]);
  await second.shutdown();

  told.length = 0;
  const third = await createCore(platform);
  expect(await third.dispatch('remote.connect', [added.id])).toMatchObject({ status: 'connected' });
  await third.dispatch('remote.remove', [added.id]);
  expect(await third.dispatch('remote.list', [])).toEqual([]);
  expect(await third.dispatch('remote.add', [input])).toMatchObject({ id: added.id });
  await third.shutdown();
  for (const file of ['verdal.sqlite', 'verdal.log']) {
    const kept = readFileSync(join(folder, file), 'latin1');
    expect(kept).not.toContain(PASSWORD);
    expect(kept).not.toContain(Buffer.from(`opencode:${PASSWORD}`).toString('base64'));
  }
});
