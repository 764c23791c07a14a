/**
 * Opens the window of a user who is signed in, with these answers of its main process. `isWeb`: in a
 * browser, on whose computer no tasks run.
 */
import { expect, onTestFinished } from 'vitest';
import { openComponentPage } from './component-page.ts';
import type { Answers, ScriptedWindow } from './scripted-window.ts';

declare const scripted: ScriptedWindow;

export async function openMainLayout(answers: Answers, isWeb = false) {
  const fixture = new URL('../../../ui/frame/main-layout.fixture.tsx', import.meta.url);
  const opened = await openComponentPage(fixture);
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.evaluate(`show(${JSON.stringify(answers)}, ${isWeb})`);
  return {
    page,
    button: (name: string) => page.getByRole('button', { name, exact: true }),
    state: () => page.evaluate(() => scripted.app.store.get()),
    calls: (method: string) =>
      expect.poll(() => page.evaluate(name => scripted.argumentsOf(name), method)),
  };
}
