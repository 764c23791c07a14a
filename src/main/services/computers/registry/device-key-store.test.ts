import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { DeviceKeyStore } from './device-key-store.ts';

const TAG = '0123456789abcdef'.repeat(2);
const ROUTER = 'https://router.example.org';

/** Seals nothing, but shows whether it was asked to. */
class MarkingVault {
  isThere = true;

  async isAvailable(): Promise<boolean> {
    return this.isThere;
  }

  async encrypt(text: string): Promise<Uint8Array> {
    return Buffer.from(`sealed ${text}`);
  }

  async decrypt(sealed: Uint8Array): Promise<string> {
    return Buffer.from(sealed).toString().replace('sealed ', '');
  }
}

function storeIn(folder: string) {
  const vault = new MarkingVault();
  return { vault, store: new DeviceKeyStore({ folder, vault, platform: 'linux' }) };
}

test('the key outlives a start, sealed and for its owner only', async () => {
  const folder = join(temporaryFolder(), 'profile');
  const created = await storeIn(folder).store.create('Vera@Example.org', ROUTER, TAG);
  expect(created).toMatchObject({ account: 'vera@example.org', ephemeral: false });
  const { store } = storeIn(folder);
  expect(await store.load()).toEqual(created);
  const [file = ''] = readdirSync(folder);
  expect(statSync(join(folder, file)).mode & 0o777).toBe(0o600);
  expect(readFileSync(join(folder, file), 'utf8')).toMatch(/^sealed \{"v":2,"static":/);
  await store.forget();
  expect(await store.load()).toBeUndefined();
});

test.each([
  ['of an earlier version', (text: string) => text.replace('"v":2', '"v":1')],
  ['with something more in it', (text: string) => text.replace('}', ',"more":1}')],
  ['with a short key', (text: string) => text.replace(/"static":"../, '"static":"')],
  ['that is damaged', (text: string) => text.slice(0, 50)],
])('a key file %s counts as none, and stays', async (_, change) => {
  const folder = temporaryFolder();
  const { store } = storeIn(folder);
  await store.create('vera@example.org', ROUTER, TAG);
  const file = join(folder, readdirSync(folder)[0] ?? '');
  const changed = change(readFileSync(file, 'utf8'));
  writeFileSync(file, changed);
  expect(await store.load()).toBeUndefined();
  expect(readFileSync(file, 'utf8')).toBe(changed);
});

test('without a vault the key is never written, and an earlier one is gone', async () => {
  const folder = temporaryFolder();
  const { store, vault } = storeIn(folder);
  await store.create('vera@example.org', ROUTER, TAG);
  vault.isThere = false;
  expect(await store.load()).toBeUndefined();
  expect(await store.create('vera@example.org', ROUTER, TAG)).toMatchObject({ ephemeral: true });
  expect(readdirSync(folder)).toEqual([]);
});
