import { writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { expect, test } from 'vitest';
import { APPLICATION_NAME } from '../src/shared/build-settings.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';
import { watchedBrowser } from './support/desktop/watched-browser.ts';

const TASK = 'Напиши список: ';
const THINGS = 'хлеб, чай, ёлка';

test('an ordinary user does a first task in a sandbox with a Russian keyboard, and sees no trace of a browser', async () => {
  const { open, allowSignIn, router, desktop } = await appOnDesktop();
  const browserless = {
    TARN_VERDAL_NO_BROWSER: '',
    PATH: pathWithoutBrowser(desktop.user.folder()),
  };
  const app = await open({ env: { ...systemSpeaks('ru'), ...browserless } });
  const { hands } = app;
  await hands.click('Войти через Tarn LLM');
  await app.see('Откройте этот адрес в любом браузере');
  await app.see(router.url);
  await allowSignIn(app);
  await app.see('Vera, что нужно сделать?');
  await app.see('Stand-in Large');

  await hands.click(/^Изоляция:/);
  await hands.click(/^Песочница процесса/);
  await hands.click({ css: '.composer textarea' });
  await hands.writeIn('ru');
  await hands.type(THINGS);
  await hands.press('Control+a');
  await hands.press('Control+x');
  await hands.type(TASK);
  await hands.press('Control+v');
  await hands.type('мимо');
  await hands.press('Control+z');
  await expect.poll(() => app.evaluate('document.activeElement.value')).toBe(TASK + THINGS);
  await hands.press('Enter');
  await app.see('Как оформить');
  await hands.click('Список с отметками');
  await app.see('Готово');

  const geometry = await desktop.screen.place(await desktop.screen.window(APPLICATION_NAME));
  expect(geometry).toContain(`HEIGHT=${await app.evaluate('innerHeight')}`);
  await app.stop();

  const browser = watchedBrowser(desktop.user.folder());
  const tomorrow = await open({ env: { ...systemSpeaks('ru'), ...browser.env } });
  await tomorrow.see('Vera, что нужно сделать?');
  await tomorrow.stop();
  expect(browser.othersApproached()).toEqual([]);
});

/** The desktop's own opener fails there, as it does where it knows no browser. */
function pathWithoutBrowser(folder: string): string {
  writeFileSync(join(folder, 'xdg-open'), '#!/bin/sh\nexit 3\n', { mode: 0o755 });
  return [folder, process.env.PATH].join(delimiter);
}
