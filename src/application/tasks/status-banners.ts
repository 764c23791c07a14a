/** What stands in the way of the task on the screen, in the order in which it is told. */

import { balanceWarning } from '../../domain/account/money.ts';
import type { RouterStatus } from '../../domain/account/router-records.ts';
import { freeQuotaLeft, isFreeModel } from '../../domain/models/model-choice.ts';
import type { SandboxState } from '../../domain/sandbox/sandbox-state.ts';
import { isTarnCloud } from '../../domain/servers/server-tasks.ts';
import type { TaskSettings } from '../../domain/tasks/task-settings.ts';
import type { AppState } from '../app/app-state.ts';

export type RateLimit = Extract<RouterStatus, { readonly kind: 'rate-limited' }>;
export type UnsupportedSandbox = Extract<SandboxState, { readonly kind: 'unsupported' }>;

/** The key holds the cause: a banner that the user has closed comes back for another one. */
export type StatusBanner = { readonly key: string } & (
  | { readonly kind: 'expired'; readonly revoked: boolean; readonly routerUrl: string }
  | { readonly kind: 'offline' }
  | { readonly kind: 'rate-limited'; readonly status: RateLimit }
  | { readonly kind: 'negative-balance' }
  | { readonly kind: 'sandbox-crashed'; readonly message: string }
  | { readonly kind: 'sandbox-unsupported'; readonly sandbox: UnsupportedSandbox }
  | { readonly kind: 'model-unavailable'; readonly name: string }
);

export function statusBanners(state: AppState, localPlace: boolean): readonly StatusBanner[] {
  const chat = state.chats.find(({ id }) => id === state.activeChatId);
  const settings = chat?.settings ?? state.draftSettings;
  const target = settings.executionTarget;
  const remote = target?.kind === 'remote' ? target : null;
  const connection = state.remoteConnections.find(({ id }) => id === remote?.connectionId);
  // A server has a router of its own; the cloud uses the account's.
  const usesAccount = !remote || isTarnCloud(connection);
  const runsHere = !remote && localPlace;
  return [
    ...(usesAccount ? accountBanners(state, remote ? undefined : settings.modelId) : []),
    ...(runsHere ? sandboxBanners(state.sandbox) : []),
    ...(runsHere && chat ? modelBanners(state, settings) : []),
  ].filter(({ key }) => !state.ui.dismissedBanners.includes(key));
}

function* accountBanners(
  { auth, router, balance, models }: AppState,
  modelId: string | undefined,
): Generator<StatusBanner> {
  if (auth.kind === 'expired') {
    const { reason, routerUrl } = auth;
    yield { key: `auth:${reason}`, kind: 'expired', revoked: reason === 'revoked', routerUrl };
  }
  if (router.kind === 'offline') yield { key: 'offline', kind: 'offline' };
  if (router.kind === 'rate-limited') yield { key: '429', kind: 'rate-limited', status: router };
  const model = models.find(({ id }) => id === modelId);
  const costsNothing = model && isFreeModel(model) && freeQuotaLeft(balance?.freeQuota);
  if (balance && !costsNothing && balanceWarning(balance) === 'negative') {
    yield { key: 'neg', kind: 'negative-balance' };
  }
}

function* sandboxBanners(sandbox: SandboxState): Generator<StatusBanner> {
  if (sandbox.kind === 'crashed') {
    yield { key: `sb:${sandbox.message}`, kind: 'sandbox-crashed', message: sandbox.message };
  }
  if (sandbox.kind === 'unsupported') {
    yield { key: `sbu:${sandbox.reason}`, kind: 'sandbox-unsupported', sandbox };
  }
}

function* modelBanners({ models }: AppState, { modelId }: TaskSettings): Generator<StatusBanner> {
  const model = models.find(({ id }) => id === modelId);
  // A catalogue that hasn't come yet lacks nothing.
  if (!modelId || models.length === 0 || model?.available) return;
  yield { key: `model:${modelId}`, kind: 'model-unavailable', name: model?.name ?? modelId };
}
