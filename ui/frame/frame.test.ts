import { expect, test } from 'vitest';
import { openComponentPage, stopClock } from '../../test/support/window/component-page.ts';

async function openFrame() {
  const opened = await openComponentPage(new URL('frame.fixture.tsx', import.meta.url));
  const { page } = opened;
  await page.waitForFunction('window.show');
  await stopClock(page);
  return {
    page,
    show: (attempt: number, failure: string) =>
      page.evaluate(`show({ attempt: ${attempt}, failure: "${failure}" })`),
    toasts: () => page.locator('.toast-text').allTextContents(),
    [Symbol.asyncDispose]: () => opened[Symbol.asyncDispose](),
  };
}

test('tells an error once, until it has gone or the user has closed it', async () => {
  await using frame = await openFrame();
  const { page, show, toasts } = frame;
  await show(1, 'disk full');
  await expect.poll(toasts).toEqual(['Not saved: disk full']);
  await page.clock.runFor(3000);
  await show(2, 'disk full');
  await page.clock.runFor(1000);
  await expect.poll(toasts).toEqual([]);
  await show(3, 'disk full');
  await expect.poll(toasts).toHaveLength(1);
  await page.locator('.toast button').click();
  await expect.poll(toasts).toEqual([]);
  await show(4, 'disk full');
  await expect.poll(toasts).toHaveLength(1);
  await show(5, 'read only');
  await expect.poll(toasts).toEqual(['Not saved: read only']);
  await page.evaluate('app.toasts.toast("newer")');
  await expect.poll(toasts).toEqual(['newer']);
});

test('a notice with a command to copy stays until the user closes it', async () => {
  await using frame = await openFrame();
  const { page, show, toasts } = frame;
  await page.evaluate('app.toasts.toastKey("transcription.error.capture-unavailable", "error")');
  await expect.poll(toasts).toEqual([expect.stringContaining('sudo apt install')]);
  await page.clock.runFor(60_000);
  expect(await toasts()).toHaveLength(1);
  await page.locator('.toast button').click();
  await expect.poll(toasts).toEqual([]);
  await show(1, 'sudo apt install git');
  await expect.poll(toasts).toHaveLength(1);
  await page.clock.runFor(60_000);
  expect(await toasts()).toHaveLength(1);
});

test('says what failed in the words of the user, and to developers in its own', async () => {
  await using frame = await openFrame();
  const { page, toasts } = frame;
  const written: string[] = [];
  page.on('console', message => written.push(message.text()));
  await page.evaluate(`app.toasts.report(
    new VerdalError("remote-connection-failed", "no answer from https://a.example/x?key=1")
  )`);
  await expect.poll(toasts).toEqual(['Нет связи с сервером']);
  await expect
    .poll(() => written)
    .toContain('Verdal operation: no answer from https://a.example/x?[redacted]');
  await page.evaluate(
    'app.toasts.toastKey("boot.unconfirmed", "error", { error: "TypeError: Failed to fetch" })',
  );
  await expect.poll(toasts).toEqual([expect.stringContaining('Нет сети.')]);
});

test('a screen that breaks gives way to the failure, and is reported once', async () => {
  await using frame = await openFrame();
  const { page, show } = frame;
  await show(1, 'broken');
  await expect.poll(() => page.getByRole('alert').textContent()).toContain('could not start');
  expect(await page.evaluate('reports.map(({ kind }) => kind)')).toEqual(['react']);
});
