import { expect, test } from 'vitest';
import type { App } from './support/application/app.ts';
import { workingApp } from './support/application/working-app.ts';
import { startShopSite } from './support/browser/shop-site.ts';

async function visit(app: App, url: string): Promise<void> {
  await app.click('Browser');
  await app.click('Address or search');
  await app.type(`${url}\n`);
}

test('what the user points at on a page goes with the message, and the site knows them again after a restart', async () => {
  await using site = await startShopSite();
  const { start } = await workingApp();
  const app = await start();
  await visit(app, site.url);
  await app.see({ name: /^Welcome$/, within: { css: '[role=tab]' } });
  expect(
    await app.evaluate(`document.querySelector('.address-bar [aria-label=Back]').disabled`),
  ).toBe(true);
  await app.click(/^Annotate the page/);
  await app.click('Frame of the page to mark up');
  await app.see({ name: '<Button /> Buy', within: { css: '.composer' } });
  await app.stop();

  const tomorrow = await start();
  await visit(tomorrow, site.url);
  await tomorrow.see({ name: 'Welcome back', within: { css: '[role=tab]' } });
});
