/**
 * `npm run look`: pictures of every screen, wide and narrow, in both themes and languages, in the folder
 * "look". Whoever changes a screen looks at them.
 */
import { mkdirSync, rmSync } from 'node:fs';
import { join, relative } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { type App, startApp } from '../test/support/app.ts';
import { buildPages } from './build.ts';

interface Screen {
  readonly name: string;
  /** Goes there from the screen before it, or stays there. */
  readonly open?: (app: App) => Promise<unknown>;
  /** What scrolls on a page that is longer than the window: the picture shows all of it. */
  readonly scrolls?: string;
}

const screens: readonly Screen[] = [
  { name: 'start' },
  {
    name: 'controls',
    open: app => app.evaluate('void (location.hash = "#/storybook")'),
    scrolls: '.storybook',
  },
  { name: 'menu', open: app => pressSpecimen(app, 'Menu, Popover') },
  { name: 'dialog', open: app => pressSpecimen(app, 'Dialog') },
];
const themes = ['light', 'dark'] as const;
const languages = { ru: 'ru_RU.UTF-8', en: 'en_US.UTF-8' };
const widths = { wide: 1280, narrow: 640 };
const HEIGHT = 800;
/** Until what appears has appeared. */
const SETTLE_MS = 400;

const folder = join(import.meta.dirname, '../look');

await buildPages();
rmSync(folder, { recursive: true, force: true });
mkdirSync(folder);
for (const [language, locale] of Object.entries(languages)) {
  await using app = await startApp({ env: { LC_ALL: locale, LANGUAGE: '' } });
  for (const { name, open, scrolls } of screens) {
    for (const theme of themes) {
      await app.devtools('Emulation.setEmulatedMedia', {
        features: [{ name: 'prefers-color-scheme', value: theme }],
      });
      for (const [size, width] of Object.entries(widths)) {
        await setSize(app, width, HEIGHT);
        await open?.(app);
        if (scrolls) {
          await shown(app, scrolls);
          await pause(SETTLE_MS);
          await setSize(app, width, HEIGHT + (await hiddenHeight(app, scrolls)));
        }
        await pause(SETTLE_MS);
        const file = join(folder, `${name}-${size}-${theme}-${language}.png`);
        await app.screenshot(file);
        console.log(relative('', file));
      }
    }
  }
}

/** On the page of controls: opens the first thing that stands beside the name. */
async function pressSpecimen(app: App, name: string): Promise<void> {
  await app.evaluate(`(() => {
    const named = [...document.querySelectorAll('.specimen')].find(
      specimen => specimen.firstElementChild.textContent === ${JSON.stringify(name)},
    );
    named.scrollIntoView({ block: 'center' });
    named.querySelector('button').click();
  })()`);
}

async function setSize(app: App, width: number, height: number): Promise<void> {
  await app.devtools('Emulation.setDeviceMetricsOverride', {
    width,
    height,
    deviceScaleFactor: 1,
    mobile: false,
  });
}

async function shown(app: App, selector: string): Promise<void> {
  const isThere = `document.querySelector(${JSON.stringify(selector)}) !== null`;
  while (!(await app.evaluate(isThere))) await pause(50);
}

async function hiddenHeight(app: App, selector: string): Promise<number> {
  const element = `document.querySelector(${JSON.stringify(selector)})`;
  return Number(await app.evaluate(`${element}.scrollHeight - ${element}.clientHeight`));
}
