/**
 * `npm run look`: pictures of every screen in both themes and languages, in the folder "look". Whoever changes a
 * screen looks at them.
 */
import { mkdirSync, rmSync } from 'node:fs';
import { join, relative } from 'node:path';
import { type App, startApp } from '../test/support/app.ts';
import { buildPages } from './build.ts';

interface Screen {
  readonly name: string;
  /** Goes there from the page that a start shows. */
  readonly open?: (app: App) => Promise<void>;
}

const screens: readonly Screen[] = [{ name: 'start' }];
const themes = ['light', 'dark'] as const;
const languages = { ru: 'ru_RU.UTF-8', en: 'en_US.UTF-8' };

const folder = join(import.meta.dirname, '../look');

await buildPages();
rmSync(folder, { recursive: true, force: true });
mkdirSync(folder);
for (const [language, locale] of Object.entries(languages)) {
  for (const { name, open } of screens) {
    await using app = await startApp({ env: { LC_ALL: locale, LANGUAGE: '' } });
    await open?.(app);
    for (const theme of themes) {
      await app.devtools('Emulation.setEmulatedMedia', {
        features: [{ name: 'prefers-color-scheme', value: theme }],
      });
      const file = join(folder, `${name}-${theme}-${language}.png`);
      await app.screenshot(file);
      console.log(relative('', file));
    }
  }
}
