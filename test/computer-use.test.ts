import { expect, onTestFinished, test } from 'vitest';
import type { ModelRequest } from '../stand-ins/router/script.ts';
import { appOnDesktop } from './support/application/working-app.ts';
import { DesktopProgram } from './support/desktop/desktop-program.ts';

test('an agent writes into the user’s program once it may, sees nothing of this application, and stops at Escape', async () => {
  const answers: string[] = [];
  let openOther = async (): Promise<unknown> => undefined;
  const play = async ({ messages, tools }: ModelRequest) => {
    if (tools.length === 0) return [{ say: 'Letter' }];
    const told = messages.filter(({ role }) => role === 'tool').map(({ text }) => text);
    answers.push(...told.slice(answers.length));
    const steps = [
      { call: 'host_window_list', with: {} },
      { call: 'host_focus_window', with: { title: 'Letter' } },
      { call: 'host_type', with: { text: 'Привет, мир' } },
      { call: 'host_key', with: { keys: 'enter' } },
      { call: 'host_move', with: { x: 5, y: 5 } },
    ];
    // The letter has closed; what the agent would touch next must not be this application.
    if (told.length === 4) await openOther();
    return [steps[told.length] ?? { say: 'All done' }];
  };
  const { start, desktop } = await appOnDesktop(play);
  const app = await start();
  const { hands } = app;
  const { DISPLAY: display = '' } = desktop.env;
  /** In a corner, where it covers nothing that is to be clicked. */
  const open = async (title: string) => {
    const program = new DesktopProgram(display, 'editor', title);
    onTestFinished(() => program[Symbol.dispose]());
    const window = await desktop.screen.window(title);
    await desktop.screen.use('windowmove', '--sync', window, '10', '30');
    return { program, window };
  };
  const letter = await open('Letter');
  let otherWindow = '';
  openOther = async () => {
    otherWindow = (await open('Other')).window;
    await expect.poll(() => desktop.screen.focused()).toBe(otherWindow);
  };
  await hands.click(/^Approvals:/);
  await hands.click(/^Always ask/);
  await hands.click({ css: '.composer textarea' });
  await hands.writeIn('ru');
  await hands.type('Напиши письмо\n');
  for (const action of [
    'List the open windows',
    'Go to the window “Letter”',
    'Type “Привет, мир”',
    'Press the keys enter',
  ]) {
    await app.see(action);
    await hands.click('Allow once');
  }
  expect(await letter.program.answer).toBe('Привет, мир');
  expect(answers[0]).toContain('access=Tarn itself, closed');

  await app.see('Move the pointer');
  expect(await desktop.screen.focused()).toBe(otherWindow);
  await hands.press('Escape');
  await app.see('You stopped the agent');
  // The key didn't reach the program in front.
  expect(await desktop.screen.windows('Other')).toEqual([otherWindow]);
});
