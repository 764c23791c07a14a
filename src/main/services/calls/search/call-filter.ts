import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import { foldText } from '../../../../domain/search/text-query.ts';

export interface CallFilter {
  /** Archived calls too. */
  readonly archived?: boolean | undefined;
  /** Calls that began at this time or later. */
  readonly from?: number | undefined;
  /** Calls that began before this time. */
  readonly to?: number | undefined;
  /** How the app's id or name begins. */
  readonly app?: string | undefined;
}

/** Whoever looks for calls never finds the one that is being recorded. */
export function isWanted(call: CallRecord, { archived, from, to, app }: CallFilter): boolean {
  const { status, startedAt, appId, appName } = call;
  if (status === 'recording' || (call.archived && !archived)) return false;
  if (from !== undefined && startedAt < from) return false;
  if (to !== undefined && startedAt >= to) return false;
  const wanted = foldText(app?.trim() ?? '');
  return [appId, appName].some(name => foldText(name ?? '').startsWith(wanted));
}
