/** Whether a task may send now, and what the user can be offered when it may not. */

import { type BalanceWarning, balanceWarning, isBalanceEmpty } from '../../domain/account/money.ts';
import type { FreeQuota, RouterCredits, RouterModel } from '../../domain/account/router-records.ts';
import {
  freeQuotaExhausted,
  freeQuotaLeft,
  freeUsableModels,
  isFreeModel,
  modelUsableByAgent,
  paidCounterpart,
  type ServerModel,
  serverModelId,
} from '../../domain/models/model-choice.ts';
import type { SandboxState } from '../../domain/sandbox/sandbox-state.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import { isTarnCloud } from '../../domain/servers/server-tasks.ts';
import { isolationAvailableOn, routerModelId } from '../../domain/tasks/task-defaults.ts';
import type { TaskSettings } from '../../domain/tasks/task-settings.ts';
import type { Translator } from '../texts/translator.ts';
import { modelsLinked } from './places.ts';
import {
  type SendBlockReason,
  type ServerFacts,
  sendBlockMessage,
  sendBlockReason,
} from './send-block.ts';

interface TaskServer {
  /** Undefined for a server that is no longer known. */
  readonly connection: RemoteConnectionInfo | undefined;
  readonly models: readonly ServerModel[];
}

export interface SendInput {
  readonly historicalLocal: boolean;
  /** Null for a task on this computer. */
  readonly remote: TaskServer | null;
  readonly settings: TaskSettings;
  readonly model: RouterModel | undefined;
  readonly models: readonly RouterModel[];
  readonly localPlace: boolean;
  readonly executionPlatform: string;
  readonly sandbox: SandboxState;
  readonly signedIn: boolean;
  readonly balance: RouterCredits | null;
}

export interface SendBlock {
  readonly code: SendBlockReason;
  readonly message: string;
}

export interface SendState {
  readonly blocked: SendBlock | null;
  readonly warning: BalanceWarning | null;
  /** Null where the account's quota doesn't count. */
  readonly quota: FreeQuota | null;
  readonly freeModel: boolean;
  readonly freeAlternative: RouterModel | null;
  /** The paid model that can take over from a free one whose quota is used up. */
  readonly twin: RouterModel | null;
}

export function sendState(input: SendInput, t: Translator): SendState {
  const { remote, settings, model, models, balance } = input;
  const { isolation } = settings;
  const warning = balance && balanceWarning(balance);
  const applies = freeQuotaApplies(remote);
  const quota = (applies && balance?.freeQuota) || null;
  const freeModel = applies && isFreeModel(model);
  const freeAlternative = (freeQuotaLeft(quota) && freeUsableModels(models)[0]) || null;
  const code = sendBlockReason({
    historicalLocal: input.historicalLocal,
    remote: remote && serverFacts(remote, settings.modelId),
    localPlace: input.localPlace,
    signedIn: input.signedIn,
    balanceNegative: warning === 'negative',
    balanceEmpty: balance !== null && isBalanceEmpty(balance.available),
    freeModel,
    freeQuotaExhausted: freeModel && freeQuotaExhausted(quota),
    freeAlternative: freeAlternative !== null,
    isolation,
    isolationAvailable: isolationAvailableOn(isolation, input.executionPlatform),
    sandbox: input.sandbox,
    modelUsable: model !== undefined && modelUsableByAgent(model),
  });
  const twin = code === 'freeQuota' ? paidCounterpart(models, model) : null;
  const details = { quota, twin, balance, freeAlternative };
  const blocked = code && { code, message: sendBlockMessage(code, details, t) };
  return { blocked, warning, quota, freeModel, freeAlternative, twin };
}

/** The account's quota is for this computer and the managed cloud, not for the user's own servers. */
export function freeQuotaApplies(remote: Pick<TaskServer, 'connection'> | null): boolean {
  return remote === null || isTarnCloud(remote.connection);
}

function serverFacts({ connection, models }: TaskServer, modelId: string): ServerFacts {
  const isRouted = ![modelId, ''].includes(routerModelId(modelId));
  const offered = models.find(model => serverModelId(model) === modelId);
  return {
    status: connection?.status ?? 'missing',
    modelsLinked: connection !== undefined && modelsLinked(connection),
    modelUsable:
      isRouted && offered !== undefined && (!offered.info || modelUsableByAgent(offered.info)),
  };
}
