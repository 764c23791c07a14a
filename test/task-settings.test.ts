/** What a task runs with, chosen at the composer of the real application; and what stops it there. */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { STAND_IN_MODELS } from '../stand-ins/router/models.ts';
import type { ModelAnswer, ModelRequest } from '../stand-ins/router/script.ts';
import type { App } from './support/application/app.ts';
import { workingApp } from './support/application/working-app.ts';
import { temporaryFolder } from './support/temporary-folder.ts';

const FIELD = { css: '.composer textarea' };
const [LARGE, SMALL, FREE] = [
  'openai/stand-in-large',
  'mistral/stand-in-small',
  'mistral/stand-in-small-free',
];

/** The models answer by counting the agent's requests, which `asked` keeps. */
async function startWorking(env: Record<string, string> = {}, more: ModelAnswer = []) {
  const asked: ModelRequest[] = [];
  const profile = await workingApp(request => {
    if (request.tools.length === 0) return [{ say: 'Task' }];
    return [{ say: `Answer ${asked.push(request)}` }, ...more];
  });
  const app = await profile.start({ env });
  await app.choose({ language: 'en' });
  await app.see(/^Model: Stand-in Large/);
  return { ...profile, app, asked };
}

function isDisabled(app: App, button: string): Promise<unknown> {
  return app.evaluate(`document.querySelector(${JSON.stringify(button)}).disabled`);
}

test('a task runs with what was chosen for it, and with what is changed later', async () => {
  const folder = temporaryFolder();
  const { app, asked, dataDir } = await startWorking({ TARN_VERDAL_TEST_PICK_FOLDER: folder });
  const stored = () => {
    const query = [
      '-readonly',
      join(dataDir, 'verdal.sqlite'),
      "SELECT doc -> 'settings' FROM chats",
    ];
    return JSON.parse(execFileSync('sqlite3', query, { encoding: 'utf8' }));
  };

  await app.click(/^Isolation:/);
  await app.see('only the chosen folders');
  await app.click(/^Network:/);
  await app.click(/^Allowed domains/);
  await app.click(/^Network:/);
  await app.click('Add domain');
  await app.type('*.Example.COM.\n');
  await app.see('Network: Allowed domains (1)');
  await app.type('*.Example.COM.\n');
  expect(await isDisabled(app, '.domain-allowlist-entry button')).toBe(true);
  await app.press('Escape');
  await app.click(/^Files and folders:/);
  await app.click('Add folder');
  await app.see('Without isolation “Read only” is not enforced');
  await app.click(/^Model:/);
  await app.click('High');
  await app.press('Escape');
  await app.click(FIELD);
  await app.type('Begin\n');
  await app.see('Answer 1');
  expect(stored()).toMatchObject({ folders: [{ path: folder, mode: 'ro' }] });
  expect(stored().network).toEqual({ mode: 'allowlist', allowlist: ['*.example.com'] });

  await app.see('Send');
  await app.click(/^Approvals:/);
  await app.click(/^Always ask /);
  await app.click(/^Model:/);
  await app.click('Stand-in Small, Mistral');
  await app.click(FIELD);
  await app.type('Go on\n');
  await app.see('Answer 2');
  expect(stored()).toMatchObject({ approvals: 'always', modelId: SMALL });
  expect(asked.map(({ model, effort }) => [model, effort])).toEqual([
    [LARGE, 'high'],
    [SMALL, null],
  ]);
});

test('whatever stops a task at the router is said at the composer, with the way to go on', async () => {
  const wholeQuota = { usage: { inputTokens: 10, outputTokens: 1_000_000, cost: 0 } };
  const { app, asked, router } = await startWorking({}, [wholeQuota]);
  const setBalance = (balance: number) => {
    router.setBalance(balance);
    return app.call('balance.refresh');
  };
  const seeBlocked = async (words: string) => {
    await app.see({ name: words, within: { css: '.composer' } });
    expect(await isDisabled(app, '.composer [aria-label="Send"]')).toBe(true);
    await app.click(FIELD);
    await app.press('Enter');
  };

  // Picked by the user: the draft would move to the free model by itself.
  await app.click(/^Model:/);
  await app.click(/^Stand-in Large, OpenAI/);
  await app.click(FIELD);
  await app.type('Begin');
  await setBalance(0);
  await seeBlocked('Your balance is 0.00 ₽. Continue for free on Stand-in Small or top up.');
  await app.click('Switch');
  await app.click('Send');
  await app.see('Answer 1');
  // So long an answer has the engine compact the conversation, for which no quota is left.
  await app.see({ name: 'Free limit reached', within: { css: '.assistant-message' } });
  await app.see('Conversation not compacted');
  expect(await app.text()).not.toMatch(/summary/);

  await setBalance(-3);
  await app.see('Send');
  await app.click(FIELD);
  await app.type('Go on');
  await seeBlocked('The same model costs 0.20 ₽ / 1M as the paid version.');
  await app.click({ name: 'Use paid', within: { css: '.composer' } });
  await seeBlocked('available balance is below zero');

  await setBalance(10);
  router.setModels(STAND_IN_MODELS.filter(({ id }) => id !== SMALL));
  await app.call('catalog.refresh');
  await seeBlocked('Pick a model that supports tools.');
  expect(asked.map(({ model }) => model)).toEqual([FREE]);
});
