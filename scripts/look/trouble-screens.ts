/** What the window says when the router, the account or the application itself is in trouble. */
import { setTimeout as pause } from 'node:timers/promises';
import { NETWORK_RETRY_DELAYS_MS } from '../../src/domain/account/router-errors.ts';
import { STAND_IN_MODELS } from '../../stand-ins/router/models.ts';
import { finishedTask } from './first-task.ts';
import type { Screen, Stage } from './stage.ts';

export const TROUBLE_SCREENS: readonly Screen[] = [
  { name: 'banner-rate-limit', open: askTooOften },
  { name: 'banner-offline', open: loseRouter },
  { name: 'banner-debt', open: runIntoDebt },
  { name: 'banner-model', open: withdrawModel },
  { name: 'sign-in-revoked', open: revokeKey },
  { name: 'boot-failure', open: breakPage, reopen: loadPage },
];

async function askTooOften(stage: Stage): Promise<void> {
  stage.profile.router.cause({ path: '/v1/credits', status: 429, retryAfter: '90', times: 2 });
  await askRouter(stage);
  await stage.app.see({ css: '.status-banners' });
}

async function loseRouter(stage: Stage): Promise<void> {
  await stage.profile.router[Symbol.asyncDispose]();
  await askRouter(stage);
  // It is tried again quietly before anybody hears of it.
  for (const delay of NETWORK_RETRY_DELAYS_MS) await pause(delay);
  await stage.app.see(stage.t('banner.routerOffline'));
}

async function runIntoDebt(stage: Stage): Promise<void> {
  const { app, profile, t } = stage;
  await app.click({ css: '.model-chip-name' });
  await app.click(/^Stand-in Large, /);
  profile.router.setBalance(-3.5);
  await askRouter(stage);
  await app.see(t('banner.negative'));
}

async function withdrawModel(stage: Stage): Promise<void> {
  const { app, profile } = stage;
  await finishedTask(stage);
  profile.router.setModels(STAND_IN_MODELS.map(model => ({ ...model, id: `${model.id}-2` })));
  await app.call('catalog.refresh');
  await app.see({ css: '.status-banners' });
}

async function revokeKey(stage: Stage): Promise<void> {
  stage.profile.router.revokeKeys();
  await askRouter(stage);
  await stage.app.see(stage.t('auth.signInAgain'));
}

async function askRouter({ app }: Stage): Promise<void> {
  // The first may only join the one that followed the sign-in.
  await app.call('balance.refresh');
  await app.call('balance.refresh');
}

/** The first thing that the next page asks for fails. */
async function breakPage({ app }: Stage): Promise<void> {
  const source = `Object.defineProperty(Promise, 'all', { value() { throw new Error('no answer'); } })`;
  await app.devtools('Page.addScriptToEvaluateOnNewDocument', { source });
}

async function loadPage({ app, t }: Stage): Promise<void> {
  await app.evaluate('void (globalThis.isLeaving = true)');
  await app.devtools('Page.reload');
  // Between two pages nobody answers.
  while (await app.evaluate('globalThis.isLeaving').catch(() => true)) await pause(50);
  await app.see(t('boot.failedTitle'));
}
