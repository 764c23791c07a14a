import { expect, onTestFinished, test } from 'vitest';
import { openComponentPage, stopClock } from '../../test/support/window/component-page.ts';

async function openWindow() {
  const opened = await openComponentPage(new URL('app-root.fixture.tsx', import.meta.url));
  onTestFinished(async () => await opened[Symbol.asyncDispose]());
  await opened.page.locator('#main').waitFor();
  return opened.page;
}

test('keys lead back, forward and to a new task, on any layout and only when signed in', async () => {
  const page = await openWindow();
  const shown = () => page.evaluate('app.store.get().activeChatId');
  const press = (key: string, code: string, more = '') =>
    page.evaluate(`document.body.dispatchEvent(new KeyboardEvent('keydown',
      { key: '${key}', code: '${code}', ctrlKey: true, bubbles: true, ${more} }))`);
  await page.evaluate('app.chats.selectChat("Letters"), app.chats.selectChat("Reports")');
  await press('х', 'BracketLeft');
  expect(await shown()).toBe('Letters');
  await expect.poll(() => page.locator('.titlebar-title').textContent()).toBe('Letters');
  await page.keyboard.press('Meta+]');
  expect(await shown()).toBe('Reports');
  await press('N', 'KeyN', 'shiftKey: true');
  expect(await shown()).toBe('Reports');
  await press('т', 'KeyN');
  expect(await shown()).toBe(null);

  await page.evaluate('app.store.patch(() => ({ auth: { kind: "signed-out", routerUrl: "" } }))');
  await page.getByRole('button', { name: 'Sign in with' }).waitFor();
  await page.keyboard.press('Control+[');
  expect(await shown()).toBe(null);
});

test('a new task lies open to the keyboard, whatever covered the page', async () => {
  const page = await openWindow();
  const composer = page.locator('.center textarea');
  for (const key of ['Control+,', 'Control+k']) {
    await page.evaluate('app.chats.selectChat("Letters")');
    await page.keyboard.press(key);
    await page.getByRole('dialog').waitFor();
    await page.keyboard.press('Control+n');
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    await expect
      .poll(() => composer.evaluate(field => field === document.activeElement))
      .toBe(true);
  }
  expect(await page.evaluate('app.store.get().activeChatId')).toBe(null);
});

test('a link to the web opens outside, and the page stays', async () => {
  const page = await openWindow();
  const address = page.url();
  await page.evaluate(`document.querySelector('.center').insertAdjacentHTML('afterbegin',
    '<a href="https://example.org/a"><b>web</b></a><a href="#here">own</a>')`);
  await page.getByText('web', { exact: true }).click();
  await page.getByText('own', { exact: true }).click();
  expect(await page.evaluate('opened')).toEqual(['https://example.org/a']);
  expect(page.url()).toBe(`${address}#here`);
});

test('a rate limit is counted down in place, until the user closes it', async () => {
  const page = await openWindow();
  await stopClock(page);
  const banner = () => page.locator('.status-banners .callout-text').allTextContents();
  await page.evaluate(`app.store.patch(() => ({
    router: { kind: 'rate-limited', retryAfterSec: 2, retryAt: Date.now() + 1500 } }))`);
  await expect.poll(banner).toEqual(['Too many requests (429). Waiting 2 s.']);
  await page.clock.runFor(500);
  await expect.poll(banner).toEqual(['Too many requests (429). Waiting 1 s.']);
  await page.clock.runFor(2000);
  await expect.poll(banner).toEqual(['Too many requests (429).']);
  await page.getByRole('button', { name: 'Close notification' }).click();
  await expect.poll(banner).toEqual([]);
});

test('the theme follows the system until the user chooses one', async () => {
  const page = await openWindow();
  const theme = () => page.locator('html').getAttribute('data-theme');
  await page.emulateMedia({ colorScheme: 'dark' });
  await expect.poll(theme).toBe('dark');
  await page.evaluate('app.settings.setTheme("light")');
  await expect.poll(theme).toBe('light');
});

test('a notice covers neither the banners nor the composer', async () => {
  const page = await openWindow();
  await page.setViewportSize({ width: 900, height: 640 });
  // It stays for as long as it is measured.
  await stopClock(page);
  await page.evaluate(`app.store.patch(() => ({ router: { kind: 'offline' } }));
    app.toasts.toast('The file could not be attached. '.repeat(3))`);
  const edge = (selector: string, side: 'top' | 'bottom') =>
    page.locator(selector).evaluate((element, side) => element.getBoundingClientRect()[side], side);
  const banners = await edge('.status-banners', 'bottom');
  expect(await edge('.toast', 'top')).toBeGreaterThanOrEqual(banners);
  expect(await edge('.toast', 'bottom')).toBeLessThan(await edge('.center textarea', 'top'));
});

test('while an update is installed the window is out of reach', async () => {
  const page = await openWindow();
  await page.evaluate('app.chats.selectChat("Letters")');
  await page.evaluate(
    'app.patchUi({ updateAvailable: "1.0.001", updateInstall: { phase: "downloading", progress: 0 } })',
  );
  const box = page.getByRole('alertdialog', { name: 'Downloading update 1.0.001' });
  await expect.poll(() => box.textContent()).toContain('0\u00a0%');
  for (const key of ['Escape', 'Tab', 'Control+n']) await page.keyboard.press(key);
  expect(await page.evaluate('app.store.get().activeChatId')).toBe('Letters');
  expect(await page.locator('#root').getAttribute('inert')).toBe('');
  await page.evaluate('app.patchUi({ updateInstall: null })');
  await expect.poll(() => page.locator('#root').getAttribute('inert')).toBe(null);
});
