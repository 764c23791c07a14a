import { useMemo, useState } from 'react';
import type { AppState } from '../../../src/application/app/app-state.ts';
import type { UsageRange, UsageSummary } from '../../../src/domain/account/usage-summary.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { type Resource, useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { matchesQuery } from '../search/query.ts';

const USUAL_PERIOD = '30d';

export interface UsageOfPeriod {
  /** The period that was asked for; the summary may still be that of an earlier one. */
  readonly range: UsageRange;
  readonly setRange: (range: UsageRange) => void;
  readonly resource: Resource<UsageSummary>;
}

/** Loads while its page is shown, or while a query may mean what only a summary shows. */
export function useUsageOfPeriod(isShown: boolean, query: string): UsageOfPeriod {
  const t = useT();
  const { auth } = useApp();
  const account = useStore(accountIdentity);
  const [chosen, setRange] = useState<UsageRange>(USUAL_PERIOD);
  // Another visit of the page begins as the first did.
  if (!isShown && chosen !== USUAL_PERIOD) setRange(USUAL_PERIOD);
  const range = isShown ? chosen : USUAL_PERIOD;
  const isMeant =
    matchesQuery(t('usage.byModel'), query) || matchesQuery(t('usage.topTasks'), query);
  const resource = useResource(() => auth.usageSummary(range), [range, account], {
    keep: true,
    scope: account,
    paused: !isShown && !isMeant,
  });
  return useMemo(() => ({ range, setRange, resource }), [range, resource]);
}

/** Whose spending it is. */
function accountIdentity({ auth, settings }: AppState): string {
  return JSON.stringify([
    auth.kind,
    settings.routerUrl,
    auth.kind === 'signed-in' && auth.user.email,
  ]);
}
