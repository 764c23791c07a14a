import { expect, onTestFinished, test } from 'vitest';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

async function openDictation() {
  const opened = await openComponentPage(new URL('dictation.fixture.tsx', import.meta.url));
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  const field = page.getByRole('textbox', { name: 'Message the agent' });
  await field.waitFor();
  return {
    page,
    text: () => field.inputValue(),
    understand: (...all: string[]) =>
      page.evaluate(words => {
        for (const some of words) Reflect.get(window, 'Recogniser').latest.understand(some);
      }, all),
    isRecording: () => page.getByRole('group', { name: 'Recording voice' }).isVisible(),
  };
}

test('dictated words join the draft, go on after a pause, and are kept by Enter without being sent', async () => {
  const { page, text, understand, isRecording } = await openDictation();
  await page.keyboard.press('Control+Shift+D');
  await understand('bread', 'bread and tea.', 'and');
  await expect.poll(text).toBe('Buy bread and tea. and');
  await page.evaluate('Recogniser.latest.onend()');
  await understand('and apples.');
  await page.keyboard.press('Enter');
  await expect.poll(isRecording).toBe(false);
  expect(await text()).toBe('Buy bread and tea. and apples.');
  expect(await page.evaluate('host.argumentsOf("agent.send")')).toEqual([]);
});

test('a message that may not be written takes no dictation either', async () => {
  const { page, isRecording } = await openDictation();
  const allow = (allowed: boolean) =>
    page.evaluate(`document.querySelector('textarea').disabled = ${!allowed}`);
  await allow(false);
  await page.keyboard.press('Control+Shift+D');
  await allow(true);
  // Had the first press begun one, this would end it.
  await page.keyboard.press('Control+Shift+D');
  await expect.poll(isRecording).toBe(true);
});

test.each([
  ['Escape', 'Escape', 'Buy'],
  ['a key of the text', '!', 'Buy bread. tea!'],
])('%s ends it, and loses nothing that the user has typed', async (_, key, left) => {
  const { page, text, understand, isRecording } = await openDictation();
  await page.getByRole('button', { name: 'Dictate' }).click();
  await understand('bread.', 'tea');
  await page.keyboard.press(key);
  await understand('tea with milk');
  await expect.poll(isRecording).toBe(false);
  expect(await text()).toBe(left);
});

test('a recogniser that fails in mid-run keeps the final words, and says that it failed', async () => {
  const { page, text, understand, isRecording } = await openDictation();
  await page.getByRole('button', { name: 'Dictate' }).click();
  await understand('bread and tea.', 'an apple');
  await page.evaluate('Recogniser.latest.onerror({ error: "network" })');
  await page.getByRole('alert').getByText('Dictation did not start').waitFor();
  expect([await text(), await isRecording()]).toEqual(['Buy bread and tea.', false]);
  await page.getByRole('button', { name: 'Close' }).click();
  expect(await page.getByRole('alert').count()).toBe(0);
});

test('without a microphone it says so, and leaves the draft alone', async () => {
  const { page, text } = await openDictation();
  await page.evaluate(`navigator.mediaDevices.getUserMedia = async () => {
    throw new DOMException('', 'NotAllowedError');
  }`);
  await page.getByRole('button', { name: 'Dictate' }).click();
  await page.getByRole('alert').getByText('No access to the microphone').waitFor();
  expect(await text()).toBe('Buy');
});

test.each([
  ['held', 400, true, 'Buy bread'],
  ['pressed, and left before it is let go', 0, false, 'Buy'],
])('the button %s ends the dictation', async (_, holdMs, inside, left) => {
  const { page, text, isRecording } = await openDictation();
  // In the page: no delay of the test's own makes a short press a long one.
  await page.getByRole('button', { name: 'Dictate' }).evaluate(
    async (button, [duration, isInside]) => {
      const { x, y } = button.getBoundingClientRect();
      const act = (type: string, clientX: number) => {
        const place = { clientX, clientY: y + 1, pointerId: 1, isPrimary: true };
        button.dispatchEvent(new PointerEvent(type, { ...place, bubbles: true }));
      };
      act('pointerdown', x + 1);
      Reflect.get(window, 'Recogniser').latest.understand('bread');
      if (duration > 0) await new Promise(resolve => setTimeout(resolve, duration));
      act('pointerup', isInside ? x + 1 : 0);
    },
    [holdMs, inside] as const,
  );
  await expect.poll(isRecording).toBe(false);
  expect(await text()).toBe(left);
});
