import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { Screen } from '../../../test/support/desktop/screen.ts';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import type { MessageBoxOptions } from '../shell.ts';
import { Dialogs } from './dialogs.ts';
import { startVirtualDisplay, type VirtualDisplay } from './virtual-display.ts';

const TITLE = '--title <b>';
const BOX: MessageBoxOptions = {
  kind: 'warning',
  title: TITLE,
  message: '--text=<b>&',
  detail: 'line\n'.repeat(100),
  buttons: ['--help', 'Keep_it', 'Cancel', '<b>'],
  defaultButton: 1,
  cancelButton: 2,
};

let display: VirtualDisplay;
let screen: Screen;

beforeAll(async () => {
  display = await startVirtualDisplay();
  screen = new Screen(display.display);
});
afterAll(() => display.stop());
beforeEach(() => vi.stubEnv('DISPLAY', display.display));
afterEach(() => vi.unstubAllEnvs());

function dialogsIn(folder: string): Dialogs {
  return new Dialogs({ os: 'linux', title: TITLE, folder: () => folder });
}

/** Presses the keys in the dialog as soon as it is there. */
async function press(...keys: readonly string[]): Promise<void> {
  const window = await screen.window(TITLE);
  for (const key of keys) await screen.press(window, key);
}

test.each<readonly [string, Partial<MessageBoxOptions>, readonly string[], number]>([
  ['Enter presses the default button', {}, ['Return'], 1],
  ['Escape presses the cancel button', {}, ['Escape'], 2],
  ['every other button has its own number', {}, ['shift+Tab', 'shift+Tab', 'Return'], 3],
  ['Enter cancels where that is the default', { defaultButton: 2 }, ['Return'], 2],
  ['one button is enough', { buttons: ['_'], cancelButton: 0 }, ['Return'], 0],
])('%s', async (_, changes, keys, button) => {
  const dialogs = dialogsIn('/');
  const [pressed] = await Promise.all([dialogs.messageBox({ ...BOX, ...changes }), press(...keys)]);
  expect(pressed).toBe(button);
});

test('a text is asked for, with any signs in it', async () => {
  const question = {
    title: TITLE,
    message: 'C:\\new_name <b>&',
    text: '--text="\\n_"',
    accept: 'OK',
    cancel: 'No',
  };
  const dialogs = dialogsIn('/');
  const [kept] = await Promise.all([dialogs.askText(question), press('Return')]);
  expect(kept).toBe(question.text);
  const [changed] = await Promise.all([dialogs.askText(question), press('7', 'Return')]);
  expect(changed).toBe('7');
  const [cancelled] = await Promise.all([dialogs.askText(question), press('Escape')]);
  expect(cancelled).toBeNull();
});

test('files with any name are chosen, and only those of the wanted kind', async () => {
  const folder = temporaryFolder();
  const names = ['--title | a.PNG', '<b>\n новый.png'];
  for (const name of [...names, 'other.txt']) writeFileSync(join(folder, name), '');
  const [chosen] = await Promise.all([
    dialogsIn(folder).openDialog({
      title: TITLE,
      select: 'files',
      several: true,
      filters: [{ name: 'Pictures | all', extensions: ['png', 'jpg'] }],
    }),
    press('ctrl+a', 'Return'),
  ]);
  expect(chosen.toSorted()).toEqual(names.map(name => join(folder, name)));
});

test('a folder is chosen where the dialog begins', async () => {
  const folder = join(temporaryFolder(), 'inner');
  mkdirSync(folder);
  const [chosen] = await Promise.all([
    dialogsIn('/').openDialog({
      title: TITLE,
      select: 'folders',
      defaultPath: folder,
    }),
    press('Return'),
  ]);
  expect(chosen).toEqual([folder]);
});

test('a file is saved under the given name, and over another one only when the user agrees', async () => {
  const folder = temporaryFolder();
  const dialogs = dialogsIn(folder);
  const options = { defaultPath: '--report.txt' };
  const [free] = await Promise.all([dialogs.saveDialog(options), press('Return')]);
  expect(free).toBe(join(folder, '--report.txt'));

  writeFileSync(join(folder, '--report.txt'), '');
  const answer = dialogs.saveDialog(options);
  await press('Return');
  const chooser = await screen.window(TITLE);
  const question = await vi.waitUntil(async () => {
    const focused = await screen.focused();
    return focused !== chooser && focused;
  });
  await screen.press(question, 'Escape');
  await expect.poll(() => screen.focused()).toBe(chooser);
  await press('Escape');
  expect(await answer).toBeNull();
});

test('open dialogs go with the application, cancelled', async () => {
  const dialogs = dialogsIn('/');
  const answers = Promise.all([
    dialogs.messageBox(BOX),
    dialogs.saveDialog({ title: TITLE, defaultPath: 'a' }),
  ]);
  await expect.poll(() => screen.windows(TITLE)).toHaveLength(2);
  dialogs.close();
  expect(await answers).toEqual([2, null]);
  await expect.poll(() => screen.windows(TITLE)).toEqual([]);
});

test.each([
  ['without a display', { DISPLAY: ':4000', WAYLAND_DISPLAY: '' }],
  ['without the program for it', { PATH: '/nowhere' }],
])('%s nothing counts as answered', async (_, env) => {
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value);
  await expect(dialogsIn('/').messageBox(BOX)).rejects.toThrow();
});
