import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startPrivateKeyring } from '../src/shell/system/private-keyring.ts';
import { startStandInRouter } from '../stand-ins/router/start.ts';
import { type App, startApp } from './support/application/app.ts';
import { disposableFolder } from './support/disposable-folder.ts';
import { temporaryFolder } from './support/temporary-folder.ts';
import { bundle } from './support/window/bundle.ts';

const page = await bundle(
  fileURLToPath(new URL('support/window/page-application.ts', import.meta.url)),
  { whole: true },
);

let app: App;

beforeAll(async () => {
  app = await startApp();
  await startPage(app);
});

afterAll(() => app[Symbol.asyncDispose]());

test('ten changes within 200 ms are one save, 300 ms after the last', async () => {
  const lastChange = await app.evaluate(`(async () => {
    for (let change = 0; change < 10; change++) {
      core.settings.setTheme(change % 2 ? 'dark' : 'light');
      if (change < 9) await new Promise(resolve => setTimeout(resolve, 20));
    }
    return performance.now();
  })()`);
  await expect.poll(() => app.call('settings.load')).toMatchObject({ theme: 'dark' });
  const saves = (await app.evaluate('saves')) as readonly number[];
  expect(saves).toHaveLength(1);
  expect(Number(saves[0]) - Number(lastChange)).toBeGreaterThanOrEqual(299);
});

test.each([
  ['the window closes', (app: App) => app.evaluate('setTimeout(() => tarn.window.close(), 50)')],
  ['the application is told to quit', async (app: App) => process.kill(app.pid, 'SIGTERM')],
])('a change shortly before %s is kept', async (_, end) => {
  const dataDir = temporaryFolder();
  {
    await using app = await startApp({ dataDir });
    await startPage(app);
    await app.evaluate(`core.settings.setTheme('dark')`);
    await end(app);
    await app.ended;
  }
  await using app = await startApp({ dataDir });
  await expect(app.call('settings.load')).resolves.toMatchObject({ theme: 'dark' });
});

test('what another window saves shows here, and a change that waits here stays', async () => {
  await app.evaluate(`core.settings.setTheme('system')`);
  await app.call('settings.save', { language: 'ru' }, { language: 'en' });
  const shown = () =>
    app.evaluate('[core.store.get().settings.theme, core.store.get().settings.language]');
  await expect.poll(shown).toEqual(['system', 'ru']);
  await expect
    .poll(() => app.call('settings.load'))
    .toMatchObject({ theme: 'system', language: 'ru' });
});

test('signing in reaches the state of the window', async () => {
  using keys = disposableFolder();
  await using router = await startStandInRouter();
  const keyring = await startPrivateKeyring(keys.path);
  try {
    await using app = await startApp({ env: { DBUS_SESSION_BUS_ADDRESS: keyring.bus } });
    await startPage(app);
    await app.evaluate(`void core.auth.signIn('${router.url}')`);
    const shown = (key: string) => app.evaluate(`core.store.get().${key}`);
    await expect.poll(() => shown('auth')).toMatchObject({ kind: 'waiting-browser' });
    await router.authorize(String(await shown('auth.url')));
    await expect.poll(() => shown('auth')).toMatchObject({ kind: 'signed-in' });
    await expect.poll(() => shown('models')).not.toHaveLength(0);
    await expect.poll(() => shown('balance')).toMatchObject({ balance: 500 });
  } finally {
    await keyring.stop();
  }
});

async function startPage(app: App): Promise<void> {
  await app.evaluate(`(() => {${page.get('page.js')}})()`);
  await app.evaluate('started');
}
