/** How wrong authenticator codes lock approvals from the web, and at last switch them off. */
import { backoffMs } from '../../shared/backoff.ts';

export interface ApprovalLockout {
  /** Wrong codes since the last right one, and the locks that they caused. */
  readonly codeFailures: number;
  readonly codeLocks: number;
  /** No code is looked at before, in milliseconds since the epoch. */
  readonly codeLockedUntil: number;
}

export const NO_WEB_APPROVAL_LOCKOUT: ApprovalLockout = {
  codeFailures: 0,
  codeLocks: 0,
  codeLockedUntil: 0,
};

const FAILURES_PER_LOCK = 5;
export const FAILURES_TO_DISABLE = 20;
const FIRST_LOCK_MS = 15 * 60_000;
const MAX_LOCK_MS = 24 * 60 * 60_000;

/** Null: too many codes were wrong, nobody may approve from the web any more. */
export function failedWebApprovalCode(
  { codeFailures, codeLocks, codeLockedUntil }: ApprovalLockout,
  now: number,
): ApprovalLockout | null {
  const failures = codeFailures + 1;
  if (failures >= FAILURES_TO_DISABLE) return null;
  if (failures % FAILURES_PER_LOCK !== 0) {
    return { codeFailures: failures, codeLocks, codeLockedUntil };
  }
  const lock = backoffMs(codeLocks, FIRST_LOCK_MS, MAX_LOCK_MS);
  return { codeFailures: failures, codeLocks: codeLocks + 1, codeLockedUntil: now + lock };
}
