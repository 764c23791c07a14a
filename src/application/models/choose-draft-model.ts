/** Which model a new task is offered, as long as the user has not picked one for it. */

import { isBalanceEmpty } from '../../domain/account/money.ts';
import type { FreeQuota, RouterModel } from '../../domain/account/router-records.ts';
import {
  freeQuotaLeft,
  freeUsableModels,
  implicitDefaultModel,
  isFreeModel,
  usableModelById,
  usableRouterDefault,
} from '../../domain/models/model-choice.ts';

export interface DraftModelFacts {
  /** The draft's model; empty when it has none. */
  readonly current: string;
  readonly models: readonly RouterModel[];
  /** The money on the account; null while it is not known. */
  readonly available: number | null;
  readonly quota: FreeQuota | null;
  /** The user picked the current model for this task. */
  readonly picked: boolean;
  /** The user's default model; empty when there is none. */
  readonly chosen: string;
  /** The current model is there because nothing else was asked for. */
  readonly implicit: boolean;
}

/** Null leaves the draft as it is. */
export function chooseDraftModel(facts: DraftModelFacts): string | null {
  const { models, quota } = facts;
  const current = usableModelById(models, facts.current);
  const free = freePick(facts);
  const preferred = usableModelById(models, facts.chosen) ?? usableRouterDefault(models, quota);
  if (!current) return (free ?? preferred ?? implicitDefaultModel(models, quota))?.id ?? null;
  if (facts.picked) return null;
  if (free) return isFreeModel(current) ? null : free.id;
  if (!facts.implicit || !preferred || preferred === current) return null;
  // Nobody is moved from a free model to one that costs money without being asked.
  return isFreeModel(current) && !isFreeModel(preferred) ? null : preferred.id;
}

/** The model with which somebody without money can still work. */
function freePick({ models, available, quota }: DraftModelFacts): RouterModel | null {
  if (available === null || !isBalanceEmpty(available) || !freeQuotaLeft(quota)) return null;
  const routerDefault = usableRouterDefault(models, quota);
  return isFreeModel(routerDefault) ? routerDefault : (freeUsableModels(models)[0] ?? null);
}
