import { expect, test } from 'vitest';
import { freeQuota, routerModel } from '../../../test/support/agent/router-model.ts';
import {
  openScriptedWindow,
  startScriptedWindow,
} from '../../../test/support/window/scripted-window.ts';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';
import { chooseDraftModel, type DraftModelFacts } from './choose-draft-model.ts';

const MODELS = [
  routerModel('talker', { tools: false }),
  routerModel('other', { reasoningEfforts: ['high'] }),
  routerModel('usual', { default: true }),
  routerModel('free', { free: true }),
];

test.each<[string, Partial<DraftModelFacts>, string | null]>([
  ["the router's default at first", {}, 'usual'],
  ["the user's default before the router's", { chosen: 'other' }, 'other'],
  ["the router's when the user's can't work", { chosen: 'talker' }, 'usual'],
  ['a free model without money', { available: 0.004, current: 'other' }, 'free'],
  ['no free model without quota', { available: 0, quota: freeQuota(0) }, 'usual'],
  ['no free model while the balance is unknown', { available: null }, 'usual'],
  ["the user's pick also without money", { available: 0, current: 'other', picked: true }, null],
  ["another in place of a pick that can't work", { current: 'talker', picked: true }, 'usual'],
  ['the model that the task before had', { current: 'other', implicit: false }, null],
  ['a better one in place of an automatic choice', { current: 'other' }, 'usual'],
  ['never a paid one in place of a free one', { current: 'free' }, null],
  ['nothing without a catalogue', { models: [] }, null],
])('a draft gets %s', (_, facts, modelId) => {
  const usual = { current: '', chosen: '', picked: false, implicit: true };
  const account = { models: MODELS, available: 5, quota: freeQuota(100) };
  expect(chooseDraftModel({ ...usual, ...account, ...facts })).toBe(modelId);
});

test('the draft follows the balance until the user picks a model, and again for the next task', async () => {
  const { app, events } = await startScriptedWindow({ 'catalog.list': MODELS });
  const modelId = () => app.store.get().draftSettings.modelId;
  const runDry = () => {
    const balance = { balance: 0, held: 0, available: 0, freeQuota: freeQuota(100) };
    events.emit({
      port: 'balance',
      snapshot: { balance, router: { kind: 'online' }, fetchedAt: 2 },
    });
  };
  expect(modelId()).toBe('usual');
  runDry();
  expect(modelId()).toBe('free');
  await app.chatSettings.updateTaskSettings({ modelId: 'other' });
  runDry();
  expect(modelId()).toBe('other');
  app.chats.newChat();
  expect(modelId()).toBe('free');
});

test("a catalogue that comes during the start doesn't cost the draft the user's defaults", async () => {
  const defaultTask = { ...DEFAULT_TASK_SETTINGS, approvals: 'always', modelId: 'other' };
  const { app, events, hold } = await openScriptedWindow();
  const load = hold('settings.load');
  const started = app.start();
  events.emit({ port: 'catalog', models: MODELS });
  load({ defaultTask });
  await started;
  expect(app.store.get().draftSettings).toMatchObject(defaultTask);
});

test('a link to a model waits for the catalogue; only the newest and a usable one counts', async () => {
  const { app, events } = await startScriptedWindow();
  const links = [app.modelLink.open('free'), app.modelLink.open('other')];
  app.store.patch({ activeChatId: 'open' });
  events.emit({ port: 'catalog', models: MODELS });
  links.push(app.modelLink.open('talker'));
  expect(await Promise.all(links)).toEqual(['ignored', 'applied', 'ignored']);
  expect(app.store.get()).toMatchObject({
    activeChatId: null,
    draftSettings: { modelId: 'other', reasoningEffort: 'high' },
  });
});
