import { expect, test } from 'vitest';
import { startApp } from './support/application/app.ts';
import { temporaryFolder } from './support/temporary-folder.ts';

test('what one page saves, every page sees', async () => {
  await using app = await startApp();
  await app.evaluate(
    `void (globalThis.told = [], tarn.window.onSettingsChanged(settings => told.push(settings)))`,
  );
  const loaded = await app.call('settings.load');
  const save = (change: object) =>
    app.call('settings.save', { ...(loaded as object), ...change }, loaded);

  await save({ theme: 'dark' });
  await save({ language: 'en' });
  await expect(save({ theme: 'light' })).rejects.toThrow('tarn-port-error/1:["settings-conflict"');
  const saved = { theme: 'dark', language: 'en' };
  await expect(app.call('settings.load')).resolves.toEqual(saved);
  await expect.poll(() => app.evaluate('told')).toEqual([{ theme: 'dark' }, saved]);

  const isDark = () => app.evaluate(`matchMedia('(prefers-color-scheme: dark)').matches`);
  await expect.poll(isDark).toBe(true);
  await app.call('settings.save', { theme: 'light' });
  await expect.poll(isDark).toBe(false);
});

test('a save that was answered outlives the application, also the first of a new profile', async () => {
  const dataDir = temporaryFolder();
  const saves = [{ theme: 'dark' }, { language: 'en' }];
  for (const settings of saves) {
    await using app = await startApp({ dataDir });
    await app.call('settings.save', settings);
    await app.kill();
  }
  await using app = await startApp({ dataDir });
  await expect(app.call('settings.load')).resolves.toEqual({ theme: 'dark', language: 'en' });
});
