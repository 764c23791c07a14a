import { expect, onTestFinished, test } from 'vitest';
import type { PlanPart, RecapPart } from '../../../src/domain/chats/message-parts.ts';
import { widgetHeight } from '../../../src/shared/widget-messages.ts';
import { routerModel } from '../../../test/support/agent/router-model.ts';
import { chat } from '../../../test/support/records/chat-records.ts';
import { openComponentPage } from '../../../test/support/window/component-page.ts';
import type { PartsWindow, Scene } from './parts.fixture.tsx';

declare const show: PartsWindow['show'];
declare const scripted: PartsWindow['scripted'];

async function open(scene: Scene) {
  const opened = await openComponentPage(new URL('./parts.fixture.tsx', import.meta.url));
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.evaluate(json => show(JSON.parse(json) as Scene), JSON.stringify(scene));
  await page.locator('#root > *').waitFor();
  return {
    page,
    button: (name: string) => page.getByRole('button', { name, exact: true }),
    buttons: () =>
      page
        .getByRole('button')
        .evaluateAll(all => all.map(one => one.getAttribute('aria-label') ?? one.textContent)),
    /** The calls of the method wait until the function gives their answer; an `Error` by its text. */
    async hold(method: string) {
      const release = await page.evaluateHandle(name => scripted.hold(name), method);
      return (answer: unknown) =>
        release.evaluate(
          (give, { value, failure }) => give(failure ? new Error(failure) : value),
          answer instanceof Error ? { failure: answer.message } : { value: answer },
        );
    },
  };
}

test.each([
  [true, 'in progress', 1],
  [false, 'cut short', 0],
])('in a turn that runs (%s) a step under way reads "%s"', async (current, words, spinners) => {
  const steps: PlanPart['steps'] = [
    { text: 'Read', status: 'done' },
    { text: 'Ask', status: 'skipped' },
    { text: 'Write', status: 'doing' },
  ];
  const { page } = await open({ part: { type: 'plan', id: 'p', steps }, current });
  expect(await page.getByRole('region', { name: 'Plan' }).textContent()).toContain('1 of 3');
  expect(await page.getByRole('listitem').last().textContent()).toBe(`Write${words}`);
  expect(await page.locator('.spinner').count()).toBe(spinners);
});

const RECAP: RecapPart = {
  type: 'recap',
  id: 'r',
  recap: 'Sorted.',
  ask: 'Keep it?',
  actions: [
    { kind: 'commit', label: 'Commit', message: 'Sort' },
    { kind: 'reply', label: 'Yes', text: 'Yes' },
    { kind: 'reply', label: 'No', text: 'No' },
  ],
};

test('a recap takes one reply, and another only when that one could not be sent', async () => {
  const { page, button, buttons, hold } = await open({ part: RECAP });
  expect(await buttons()).toEqual(['Commit', 'Yes', 'No']);
  const fail = await hold('agent.send');
  await button('Yes').dblclick();
  expect(await button('No').isDisabled()).toBe(true);
  await fail(new Error('away'));

  await (await hold('agent.send'))(true);
  await button('No').click();
  await button('No').locator('.icon').waitFor();
  expect(await button('Yes').isDisabled()).toBe(true);
  expect(await page.evaluate(() => scripted.argumentsOf('agent.send'))).toEqual([
    ['c1', 'Yes', []],
    ['c1', 'No', []],
  ]);
});

test('the recap of an older answer offers nothing', async () => {
  const { buttons } = await open({ part: RECAP, current: false });
  expect(await buttons()).toEqual([]);
});

test.each([
  ['opens', false, 'c2'],
  ["doesn't draw back a user who has gone elsewhere", true, null],
])('the chat of a started proposal %s', async (_, leaves, shown) => {
  const part = { type: 'proposal', id: 'p', title: 'Tidy up', brief: 'The attic' } as const;
  const { page, button, hold } = await open({ part });
  const answer = await hold('agent.startProposal');
  await button('Start task').click();
  if (leaves) await page.evaluate(() => scripted.app.chats.newChat());
  await answer(chat('c2'));
  await page.locator('button:enabled').waitFor();
  expect(await page.evaluate(() => scripted.app.store.get().activeChatId)).toBe(shown);
});

test('a widget whose address could not be made is tried again on request', async () => {
  const part = { type: 'widget', id: 'w', title: 'Chart', html: '<p>' } as const;
  const { page, button, hold } = await open({ part });
  await page.getByText('The widget did not load').waitFor();
  await (await hold('files.widgetUrl'))('about:blank');
  await button('Retry').click();
  expect(await page.getByTitle('Chart').getAttribute('sandbox')).toBe('allow-scripts');
});

test('what is no height leaves a widget as it is', () => {
  const reported = ['300', -1, Number.NaN, Number.POSITIVE_INFINITY, undefined];
  expect(reported.map(widgetHeight)).toEqual(reported.map(() => null));
});

test.each([
  ['/home/plan.md', ['Open in Tarn Verdal Notepad', 'Show in folder', 'Preview']],
  ['/home/photos.zip', ['Show in folder', 'Open']],
  ['/home/letter.docx', ['Open in another app', 'Show in folder', 'Preview']],
  ['/home/install.exe', ['Show in folder']],
  [
    '/home/page.html',
    ['Open in Tarn Verdal Notepad', 'Show in folder', 'Open as a page', 'Preview'],
  ],
])('the card of %s offers %j', async (path, offered) => {
  const file = { id: 'f', path, change: 'created', size: 0, previewable: true } as const;
  const { buttons } = await open({ part: { type: 'file', ...file } });
  expect(await buttons()).toEqual(offered);
});

const FREE = routerModel('free', { free: true, freeOf: 'paid' });
const PAID = routerModel('paid', { pricing: { prompt: '0.00001', completion: '0.00003' } });

test('when the free quota is used up the chat can go on with the paid twin', async () => {
  const answers = { 'catalog.list': [FREE, PAID] };
  const { page, button, hold } = await open({ part: { type: 'quota', modelId: 'free' }, answers });
  await page.getByText(/^The quota renews Jan 5\. Paid paid costs 10\.00.*30\.00/).waitFor();

  await (await hold('agent.updateSettings'))(new Error('The disk is full'));
  await button('Use paid').click();
  await page.locator('.free-quota-error-failure').waitFor();

  await (await hold('agent.updateSettings'))(undefined);
  await button('Use paid').click();
  await page.getByText('The paid version is chosen').waitFor();
  expect(await button('Use paid').count()).toBe(0);
});

test('a paid twin that agents cannot use is not offered', async () => {
  const answers = { 'catalog.list': [FREE, { ...PAID, tools: false }] };
  const { page, buttons } = await open({ part: { type: 'quota', modelId: 'free' }, answers });
  await page.getByText('Continue the task on another model or top up your balance.').waitFor();
  expect(await buttons()).toEqual(['Choose model', 'Top up']);
});
