/**
 * `npm run look`: pictures of every screen, in both themes and languages and at three widths, in the
 * folder "look". Whoever changes a screen looks at them. Words after `--` choose pictures by their
 * names: `npm run look -- sign-in dark` takes those that hold both.
 */
import { mkdirSync, rmSync } from 'node:fs';
import { join, relative } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { makeTranslator, type UiLanguage } from '../src/application/texts/translator.ts';
import { messageOf } from '../src/shared/unknown-values.ts';
import type { App } from '../test/support/application/app.ts';
import { systemSpeaks } from '../test/support/application/app-process.ts';
import { createAppProfile } from '../test/support/application/app-profile.ts';
import { disposableFolder } from '../test/support/disposable-folder.ts';
import { buildPages } from './build.ts';
import { SCREENS } from './look/screens.ts';
import type { Screen, Stage } from './look/stage.ts';

const LANGUAGES = ['en', 'ru'] as const;
const THEMES = ['light', 'dark'] as const;
const USUAL_SIZE = { width: 1280, height: 800 };
const SIZES = [{ width: 900, height: 640 }, USUAL_SIZE, { width: 1920, height: 1080 }];
/** Until what appears has appeared. */
const SETTLE_MS = 300;

const folder = join(import.meta.dirname, '../look');
const words = process.argv.slice(2);

await buildPages();
if (words.length === 0) rmSync(folder, { recursive: true, force: true });
mkdirSync(folder, { recursive: true });
if (!SCREENS.some(screen => LANGUAGES.some(language => picturesOf(screen, language).length > 0))) {
  console.error(
    `No picture is named so. The screens: ${SCREENS.map(({ name }) => name).join(' ')}`,
  );
  process.exitCode = 1;
}
for (const screen of SCREENS) {
  await Promise.all(
    LANGUAGES.map(language =>
      photograph(screen, language).catch(error => {
        console.error(`${screen.name} (${language}): ${messageOf(error)}`);
        process.exitCode = 1;
      }),
    ),
  );
}

function picturesOf({ name }: Screen, language: UiLanguage) {
  return THEMES.flatMap(theme =>
    SIZES.map(size => ({ theme, ...size, name: `${name}-${size.width}-${theme}-${language}` })),
  ).filter(picture => words.every(word => `-${picture.name}-`.includes(`-${word}-`)));
}

/** Every screen has an application of its own: none depends on another. */
async function photograph(screen: Screen, language: UiLanguage): Promise<void> {
  const pictures = picturesOf(screen, language);
  if (pictures.length === 0) return;
  await using profile = await createAppProfile({ secure: true });
  const start = screen.signedOut ? profile.open : profile.start;
  await using resources = new AsyncDisposableStack();
  using parent = disposableFolder();
  const picked = join(parent.path, 'notes');
  mkdirSync(picked);
  const env = { ...systemSpeaks(language), TARN_VERDAL_TEST_PICK_FOLDER: picked };
  const app = await start({ env });
  await app.resize(USUAL_SIZE.width, USUAL_SIZE.height);
  await app.see({ css: '#main' });
  const stage: Stage = {
    app,
    profile,
    picked,
    t: makeTranslator(language, 'linux'),
    use: resource => resources.use(resource),
  };
  await screen.open?.(stage);
  for (const { name, theme, width, height } of pictures) {
    if (screen.reopen) {
      await app.call('settings.save', { theme });
      await screen.reopen(stage);
    } else await app.choose({ theme });
    await app.resize(width, height);
    if (screen.scrolls) {
      await pause(SETTLE_MS);
      await app.resize(width, height + (await hiddenHeight(app, screen.scrolls)));
    }
    await pause(SETTLE_MS);
    const file = join(folder, `${name}.png`);
    await app.screenshot(file);
    console.log(relative('', file));
  }
}

async function hiddenHeight(app: App, selector: string): Promise<number> {
  const element = `document.querySelector(${JSON.stringify(selector)})`;
  return Number(await app.evaluate(`${element}.scrollHeight - ${element}.clientHeight`));
}
