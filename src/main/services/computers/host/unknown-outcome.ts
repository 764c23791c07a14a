/** Whether a change that failed may have happened all the same. */
import { isOutcomeUnknown, portErrorCode } from '../../../../domain/ports/port-errors.ts';

export const OUTCOME_UNKNOWN = 'remote-control-call-outcome-unknown';

const LOST_ANSWERS: readonly unknown[] = [
  'remote-control-channel-closed',
  'remote-control-timeout',
];

export function isUnknownOutcome(error: unknown): boolean {
  return isOutcomeUnknown(error) || LOST_ANSWERS.includes(portErrorCode(error));
}
