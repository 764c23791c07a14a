import { readFileSync } from 'node:fs';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { Screen } from '../../../test/support/desktop/screen.ts';
import { disposableFolder } from '../../../test/support/disposable-folder.ts';
import { CompanionProcess } from './companion-process.ts';
import { Keyring } from './keyring.ts';
import { type PrivateKeyring, startPrivateKeyring } from './private-keyring.ts';
import { runProgram } from './run-program.ts';
import { Vault } from './vault.ts';
import { startVirtualDisplay } from './virtual-display.ts';

const APPLICATION = 'Vault test';
const COLLECTION = '/org/freedesktop/secrets/collection/login';
const PROMPTER = 'org.gnome.keyring.SystemPrompter';

const files = disposableFolder();
let keyring: PrivateKeyring;
let lastFolder = 0;
let folder: string;

beforeAll(async () => {
  // The keyring asks in the language that it is started in.
  vi.stubEnv('LC_ALL', 'C.UTF-8');
  keyring = await startPrivateKeyring(files.path);
});
afterAll(async () => {
  await keyring.stop();
  files.remove();
});
beforeEach(() => {
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', keyring.bus);
  lastFolder += 1;
  folder = `/home/Вера/data ${lastFolder}`;
});
afterEach(() => vi.unstubAllEnvs());

/** As after a start of the application: it remembers nothing. */
function vaultOf(dataFolder = folder): Vault {
  return new Vault(new Keyring(APPLICATION, { folder: dataFolder }));
}

async function run(program: string, ...args: readonly string[]): Promise<void> {
  const { code, complaints } = await runProgram({ program, args });
  expect(code, complaints).toBe(0);
}

test('texts sealed at the same time with the first key open after a restart', async () => {
  const vault = vaultOf();
  const texts = ['ключ', ''];
  const sealed = await Promise.all(texts.map(text => vault.encrypt(text)));
  expect(Buffer.from(sealed[0] ?? []).includes('ключ')).toBe(false);
  const next = vaultOf();
  expect(await Promise.all(sealed.map(bytes => next.decrypt(bytes)))).toEqual(texts);
});

test('neither damaged texts nor those of another data folder open', async () => {
  const sealed = await vaultOf().encrypt('text');
  await vaultOf('/other').encrypt('their own');
  await expect(vaultOf('/other').decrypt(sealed)).rejects.toThrow('another key');
  const damaged = sealed.with(-1, (sealed.at(-1) ?? 0) ^ 1);
  await expect(vaultOf().decrypt(damaged)).rejects.toThrow('damaged');
  await expect(vaultOf().decrypt(sealed.subarray(0, 20))).rejects.toThrow('no sealed text');
});

test('a lost key is replaced only when something new is sealed', async () => {
  const sealed = await vaultOf().encrypt('old');
  await run('secret-tool', 'clear', 'application', APPLICATION, 'folder', folder);
  const vault = vaultOf();
  expect(await vault.isAvailable()).toBe(true);
  await expect(vault.decrypt(sealed)).rejects.toThrow('no longer has the key');
  expect(await new Keyring(APPLICATION, { folder }).read()).toEqual({ state: 'missing' });
  expect(await vault.decrypt(await vault.encrypt('new'))).toBe('new');
});

test('a locked keyring waits for the user, whose refusal costs no key', async () => {
  const sealed = await vaultOf().encrypt('text');
  const display = await startVirtualDisplay();
  const service = readFileSync(`/usr/share/dbus-1/services/${PROMPTER}.service`, 'utf8');
  const prompter = new CompanionProcess({
    program: service.match(/^Exec=(.+)$/m)?.[1] ?? '',
    args: [],
    env: { DISPLAY: display.display },
  });
  try {
    await run('gdbus', 'wait', '--session', '--timeout', '10', PROMPTER);
    await run(
      'gdbus',
      ...['call', '--session', '--dest', 'org.freedesktop.secrets'],
      ...['--object-path', '/org/freedesktop/secrets'],
      ...['--method', 'org.freedesktop.Secret.Service.Lock', `['${COLLECTION}']`],
    );
    const screen = new Screen(display.display);
    const answer = async (...keys: readonly string[]) => {
      const window = await screen.window('.*Unlock.*');
      for (const key of keys) await screen.press(window, key);
    };
    const vault = vaultOf();
    const [available, failure] = await Promise.all([
      vault.isAvailable(),
      vault.encrypt('new').catch(String),
      answer('Escape'),
    ]);
    expect({ available, failure }).toEqual({
      available: false,
      failure: expect.stringContaining('stays locked'),
    });
    expect(await vault.plaintext()).toBe(false);
    const [text] = await Promise.all([vault.decrypt(sealed), answer(...'development', 'Return')]);
    expect(text).toBe('text');
  } finally {
    await prompter.stop();
    await display.stop();
  }
});

test.each([
  ['without a session bus', { DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' }],
  ['without the program for it', { PATH: '/nowhere' }],
])('%s nothing is sealed, and nothing kept as plain text', async (_, env) => {
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value);
  const vault = vaultOf();
  expect([await vault.isAvailable(), await vault.plaintext()]).toEqual([false, true]);
  await expect(vault.encrypt('text')).rejects.toThrow();
});
