import { expect, onTestFinished, test } from 'vitest';
import { freeQuota, routerModel } from '../../../test/support/agent/router-model.ts';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

const MODELS = [
  routerModel('gpt-large', { name: 'Large', default: true }),
  routerModel('claude-lost', { name: 'Lost', available: false }),
  routerModel('qwen-free', { name: 'Small', free: true, freeOf: 'qwen-paid' }),
  routerModel('qwen-paid', {
    name: 'Paid',
    pricing: { prompt: '0.000001', completion: '0.000002' },
  }),
];

async function openModels(remaining = 500, limit = 1000) {
  const opened = await openComponentPage(
    new URL('../dialog/settings.fixture.tsx', import.meta.url),
  );
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  const credits = { balance: 1, held: 0, available: 1, freeQuota: freeQuota(remaining, limit) };
  const answers = {
    'catalog.list': MODELS,
    'balance.snapshot': { balance: credits, router: { kind: 'online' }, fetchedAt: 1 },
  };
  await page.waitForFunction('window.show');
  await page.evaluate(`show('desktop', ${JSON.stringify(answers)})`);
  await page.getByRole('dialog').getByRole('button', { name: 'Models', exact: true }).click();
  const stored = (key: string) => page.evaluate(`host.app.store.get().settings.${key}`);
  return {
    page,
    stored,
    select: page.getByRole('combobox', { name: 'Default model' }),
    search: page.getByLabel('Search by name or provider'),
    group: (name: string) => page.getByRole('button', { name: new RegExp(`^${name} \\d`) }),
    rows: async () => (await page.locator('.models-row-name').allTextContents()).join(),
  };
}

test('a search opens the groups of what it finds, and leaves the others as they were', async () => {
  const { search, group, rows, page } = await openModels();
  expect(await rows()).toBe('Small');
  await page.getByText('paid — 1.00 / 2.00 ₽').waitFor();
  await search.fill('qwen');
  expect(await rows()).toBe('Small,Paid');
  await group('Qwen').click();
  expect(await rows()).toBe('Small');
  await search.fill('qwen-');
  expect(await rows()).toBe('Small,Paid');
  await search.fill('');
  expect(await rows()).toBe('Small');
  await search.fill('no such model');
  await page.getByText('Nothing found').waitFor();
});

test('a default model that can not be used for now is kept until another is chosen', async () => {
  const { page, select, stored } = await openModels();
  await page.evaluate(`host.app.taskSetup.setDefaultModel('claude-lost')`);
  expect(await select.textContent()).toBe('As in Tarn LLM — Large');
  expect(await stored('defaultTask.modelId')).toBe('claude-lost');
  await select.click();
  await page.getByRole('option', { name: 'Paid · Qwen' }).click();
  expect(await stored('defaultTask.modelId')).toBe('qwen-paid');
  expect(await page.evaluate('host.app.store.get().draftSettings.modelId')).toBe('qwen-paid');
});

test('free models are faded when their tokens are used up, and not there for who has none', async () => {
  const spent = await openModels(0);
  await spent.page.getByText('Limit reached · renews Jan 15').waitFor();
  expect(await spent.page.locator('.models-row.is-faded').count()).toBe(1);
  const none = await openModels(0, 0);
  await none.group('Qwen').waitFor();
  expect(await none.group('Free').count()).toBe(0);
});
