import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import type { AccountServer } from '../../../../domain/servers/account-servers.ts';
import { RemoteAccountSync } from './remote-account-sync.ts';

function serverNamed(name: string): AccountServer {
  return {
    id: randomUUID(),
    name,
    address: 'https://server.example.org/',
    certificateSha256: '0'.repeat(64),
    keyId: randomUUID(),
    ready: true,
  };
}

function syncOf(servers: readonly AccountServer[]) {
  const imported: string[] = [];
  const reminded: string[] = [];
  const world = { identity: 'vera' as string | null, refusal: '', onImport() {} };
  const sync = new RemoteAccountSync({
    identity: () => world.identity,
    async list() {
      if (world.refusal) throw new Error(world.refusal);
      return servers;
    },
    imported: (_, id) => imported.includes(id),
    async importServer(id) {
      imported.push(id);
      world.onImport();
    },
    onSignInRequired: identity => reminded.push(identity),
  });
  return { sync, imported, reminded, world };
}

test('many servers come in several scans, and none once somebody else has signed in', async () => {
  const servers = Array.from({ length: 70 }, (_, index) => serverNamed(`${index}`));
  const { sync, imported, world } = syncOf(servers);
  await Promise.all([sync.refresh(), sync.refresh()]);
  expect(imported).toEqual(servers.slice(0, 32).map(({ id }) => id));
  await sync.refresh();
  expect(imported).toHaveLength(64);
  world.onImport = () => {
    world.identity = 'boris';
  };
  await sync.refresh();
  expect(imported).toHaveLength(65);
});

test('the user is asked to sign in once for each time that they have to', async () => {
  const { sync, reminded, world } = syncOf([serverNamed('one')]);
  const refusals = ['remote-enrollment-unavailable', 'remote-enrollment-sign-in-required'];
  for (const refusal of [...refusals, ...refusals, '', ...refusals]) {
    world.refusal = refusal;
    await sync.refresh();
  }
  expect(reminded).toEqual(['vera', 'vera']);
});
