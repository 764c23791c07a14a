/** Why a message may not be sent now, and the words for it. */

import type { FreeQuota, RouterCredits, RouterModel } from '../../domain/account/router-records.ts';
import type { SandboxState } from '../../domain/sandbox/sandbox-state.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import type { Isolation } from '../../domain/tasks/task-settings.ts';
import {
  collapseDoubleDots,
  formatPricePerMillion,
  formatRoubles,
  quotaResetDate,
} from '../texts/formats.ts';
import type { TextKey, Translator } from '../texts/translator.ts';

const SEND_BLOCK_KEYS = {
  remote: 'remote.blocked',
  projectHome: 'project.home.historicalBlocked',
  remoteOffline: 'remote.blocked.offline',
  remoteModels: 'remote.error.modelsMissing',
  noPlace: 'web.noServer',
  auth: 'composer.blocked.expired',
  freeQuota: 'composer.blocked.freeQuotaNoDate',
  zeroBalanceFree: 'composer.blocked.balance',
  balance: 'composer.blocked.balance',
  isolation: 'composer.blocked.level',
  sandboxPreparing: 'composer.blocked.sandbox',
  firewall: 'composer.blocked.firewall',
  vm: 'composer.blocked.vm',
  model: 'composer.blocked.model',
} as const satisfies Record<string, TextKey>;

export type SendBlockReason = keyof typeof SEND_BLOCK_KEYS;

export interface ServerFacts {
  /** "missing" for a server that is no longer known. */
  readonly status: RemoteConnectionInfo['status'] | 'missing';
  readonly modelsLinked: boolean;
  readonly modelUsable: boolean;
}

export interface SendFacts {
  /** The chat ran on this computer, but its project has moved to a server since. */
  readonly historicalLocal: boolean;
  /** Null for a task on this computer. */
  readonly remote: ServerFacts | null;
  readonly localPlace: boolean;
  readonly signedIn: boolean;
  readonly balanceNegative: boolean;
  readonly balanceEmpty: boolean;
  readonly freeModel: boolean;
  readonly freeQuotaExhausted: boolean;
  /** There is a free model with quota left. */
  readonly freeAlternative: boolean;
  readonly isolation: Isolation;
  readonly isolationAvailable: boolean;
  readonly sandbox: SandboxState;
  readonly modelUsable: boolean;
}

/** Of several reasons, the one that has to be seen to first. */
export function sendBlockReason(facts: SendFacts): SendBlockReason | null {
  if (facts.historicalLocal) return 'projectHome';
  if (facts.remote) return serverBlock(facts.remote);
  if (!facts.localPlace) return 'noPlace';
  if (!facts.signedIn) return 'auth';
  return moneyBlock(facts) ?? sandboxBlock(facts) ?? (facts.modelUsable ? null : 'model');
}

function serverBlock({ status, modelsLinked, modelUsable }: ServerFacts): SendBlockReason | null {
  if (status !== 'connected') return 'remoteOffline';
  if (!modelsLinked) return 'remoteModels';
  return modelUsable ? null : 'remote';
}

function moneyBlock(facts: SendFacts): SendBlockReason | null {
  if (facts.freeModel) return facts.freeQuotaExhausted ? 'freeQuota' : null;
  if (facts.balanceEmpty && facts.freeAlternative) return 'zeroBalanceFree';
  return facts.balanceNegative ? 'balance' : null;
}

function sandboxBlock({
  isolation,
  isolationAvailable,
  sandbox,
}: SendFacts): SendBlockReason | null {
  if (!isolationAvailable) return 'isolation';
  if (sandbox.kind === 'preparing') return 'sandboxPreparing';
  if (sandbox.kind !== 'unsupported' || sandbox.fallback || isolation !== 'vm') return null;
  return sandbox.reason === 'firewall' ? 'firewall' : 'vm';
}

export interface SendBlockDetails {
  readonly quota: FreeQuota | null;
  readonly twin: RouterModel | null;
  readonly balance: RouterCredits | null;
  readonly freeAlternative: RouterModel | null;
}

export function sendBlockMessage(
  reason: SendBlockReason,
  { quota, twin, balance, freeAlternative }: SendBlockDetails,
  t: Translator,
): string {
  const date = quota ? quotaResetDate(quota.resetsAt, t.language) : '';
  if (reason === 'freeQuota' && date) {
    const price = twin && formatPricePerMillion(twin.pricing.prompt, t.language);
    const key = price ? 'composer.blocked.freeQuota' : 'composer.blocked.freeQuotaNoTwin';
    return collapseDoubleDots(t(key, { date, price }));
  }
  if (reason === 'zeroBalanceFree' && balance && freeAlternative) {
    const amount = formatRoubles(Math.min(0, balance.available), t.language);
    const model = freeAlternative.name;
    return collapseDoubleDots(t('composer.blocked.zeroBalanceFree', { amount, model }));
  }
  return t(SEND_BLOCK_KEYS[reason]);
}
