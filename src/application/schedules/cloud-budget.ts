/** What a scheduled task may spend in the managed cloud, where nobody is asked before a run. */
import { amountToMicros, microsToAmount } from '../../domain/account/money.ts';
import type { RemoteJobBudget } from '../../domain/servers/server-jobs.ts';
import {
  CLOUD_DAY_BUDGET_MICROS_MAX,
  CLOUD_TASK_BUDGET_MICROS_MAX,
} from '../../shared/remote-input-schema.ts';

/** In roubles; undefined until it is filled in. */
export interface CloudBudgetFields {
  readonly run: number | undefined;
  readonly day: number | undefined;
}

export const CLOUD_BUDGET_MAX = {
  run: microsToAmount(CLOUD_TASK_BUDGET_MICROS_MAX),
  day: microsToAmount(CLOUD_DAY_BUDGET_MICROS_MAX),
} as const;

/** Null while one of them is missing. */
export function cloudBudgetOf({ run = 0, day = 0 }: CloudBudgetFields): RemoteJobBudget | null {
  const [taskMicros, dailyMicros] = [amountToMicros(run), amountToMicros(day)];
  return taskMicros > 0 && dailyMicros > 0 ? { currency: 'RUB', taskMicros, dailyMicros } : null;
}
