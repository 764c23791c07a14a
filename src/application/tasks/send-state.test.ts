import { expect, test } from 'vitest';
import { freeQuota, routerModel } from '../../../test/support/agent/router-model.ts';
import { routerLink, server } from '../../../test/support/records/server.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';
import { makeTranslator } from '../texts/translator.ts';
import { firstServerPlace, listPlaces } from './places.ts';
import type { SendBlockReason } from './send-block.ts';
import { type SendInput, sendState } from './send-state.ts';

const PAID = routerModel('paid', { pricing: { prompt: '0.00002', completion: '0' } });
const FREE = routerModel('free', { name: 'Small Inc.', free: true, freeOf: 'paid' });
const VM = { ...DEFAULT_TASK_SETTINGS, isolation: 'vm' } as const;
const ON_WINDOWS = { settings: VM, executionPlatform: 'win32' };

function decide(input: Partial<SendInput>, language: 'en' | 'ru' = 'en') {
  const usual: SendInput = {
    historicalLocal: false,
    remote: null,
    settings: DEFAULT_TASK_SETTINGS,
    model: PAID,
    models: [PAID, FREE],
    localPlace: true,
    executionPlatform: 'linux',
    sandbox: { kind: 'idle' },
    signedIn: true,
    balance: null,
  };
  return sendState({ ...usual, ...input }, makeTranslator(language));
}

function account(available: number, quota = freeQuota(100)) {
  return { balance: { balance: available, held: 0, available, freeQuota: quota } };
}

function unsupported(reason: string, fallback = false) {
  return { sandbox: { kind: 'unsupported', reason, fallback } } as const;
}

function linked(fields: Partial<RemoteConnectionInfo> = {}): RemoteConnectionInfo {
  return server({ router: routerLink('linked'), ...fields });
}

/** Signed out and in debt: neither concerns a server. */
function onServer(connection: RemoteConnectionInfo | undefined, modelId = 'tarn/paid') {
  const models = ['tarn', 'other'].map(providerId => ({ providerId, modelId: 'paid', name: '' }));
  const settings = { ...DEFAULT_TASK_SETTINGS, modelId };
  return { ...account(-5), signedIn: false, settings, remote: { connection, models } };
}

test.each<[string, Partial<SendInput>, SendBlockReason | undefined]>([
  ['an unknown balance', {}, undefined],
  ['signed out, before the money', { signedIn: false, ...account(-5) }, 'auth'],
  ['a free model in debt', { model: FREE, ...account(-5) }, undefined],
  ['a free model without quota', { model: FREE, ...account(5, freeQuota(0)) }, 'freeQuota'],
  ['less than a kopeck, with quota', account(0.004), 'zeroBalanceFree'],
  ['less than a kopeck of debt, without quota', account(-0.004, freeQuota(0)), undefined],
  ['debt without quota', account(-0.01, freeQuota(0)), 'balance'],
  ['debt without a free model', { ...account(-5), models: [PAID] }, 'balance'],
  ['a machine outside Windows', { settings: VM, model: undefined }, 'isolation'],
  [
    'a sandbox that starts',
    { sandbox: { kind: 'preparing', stage: 'start', progress: 1 } },
    'sandboxPreparing',
  ],
  ['a machine behind the firewall', { ...ON_WINDOWS, ...unsupported('firewall') }, 'firewall'],
  ['a machine that fails', { ...ON_WINDOWS, ...unsupported('other') }, 'vm'],
  ['a machine with a stand-in', { ...ON_WINDOWS, ...unsupported('firewall', true) }, undefined],
  ['a failed machine that is not asked for', unsupported('firewall'), undefined],
  ['no model', { model: undefined }, 'model'],
  ['a model without tools', { model: { ...PAID, tools: false } }, 'model'],
  ['a project that has moved', { historicalLocal: true, signedIn: false }, 'projectHome'],
  ['no place to run', { localPlace: false }, 'noPlace'],
  ['a server that has the model', onServer(linked()), undefined],
  ["a server's model from elsewhere", onServer(linked(), 'other/paid'), 'remote'],
  ['a server that is gone', onServer(undefined), 'remoteOffline'],
  ['an unlinked server', onServer(server({ router: routerLink('expired') })), 'remoteModels'],
  [
    'a managed server',
    onServer(server({ kind: 'cloud', router: routerLink('expired') })),
    undefined,
  ],
])('sending with %s', (_, input, reason) => {
  expect(decide(input).blocked?.code).toBe(reason);
});

test.each<[Partial<SendInput>, 'en' | 'ru', string, string | undefined]>([
  [
    { model: FREE, ...account(5, freeQuota(0)) },
    'ru',
    'Бесплатный лимит исчерпан до 15 янв. Та же модель за 20,00 ₽ / 1M — в платной версии.',
    'paid',
  ],
  [
    { model: FREE, models: [FREE, { ...PAID, available: false }], ...account(5, freeQuota(0)) },
    'en',
    'Free limit reached until Jan 15. Choose a paid model.',
    undefined,
  ],
  [
    { model: FREE, ...account(5, { ...freeQuota(0), resetsAt: '' }) },
    'en',
    'Free limit reached. Choose a paid model.',
    'paid',
  ],
  [
    account(0.004),
    'en',
    'Your balance is 0.00 ₽. Continue for free on Small Inc. or top up.',
    undefined,
  ],
])('an offer is worded with what is known (%#)', (input, language, message, twinId) => {
  const { blocked, twin } = decide(input, language);
  expect([blocked?.message, twin?.id]).toEqual([message, twinId]);
});

test("places are listed with what keeps a task from them, and a project's home rules out the others", () => {
  const servers = [
    linked({ id: 'away', status: 'error' }),
    server({ id: 'unlinked', router: routerLink('unlinked') }),
    linked({ id: 'other' }),
    linked({ id: 'home' }),
    linked({ id: 'cloud', kind: 'cloud' }),
  ];
  const places = listPlaces(servers, { localPlace: true, home: { connectionId: 'home' } });
  expect(places.map(({ id, reason }) => `${id}: ${reason}`)).toEqual([
    ': fixed-home',
    'cloud: budget-review',
    'away: error',
    'unlinked: models-unlinked',
    'other: fixed-home',
    'home: null',
  ]);
  expect(firstServerPlace(listPlaces(servers, { localPlace: true }))?.id).toBe('other');
});
