/** The checks of what is asked of another computer of the user. */
import { choice, fail } from './ipc-validate.ts';

export const PEER_DEVICE_ID_PATTERN = /^[a-z2-7]{26}$/;

export function deviceId(value: unknown): string {
  return typeof value === 'string' && PEER_DEVICE_ID_PATTERN.test(value)
    ? value
    : fail('deviceId is not a device id');
}

/** From afar nothing is allowed for a whole chat. */
export const peerDecision = choice('decision', ['once', 'reject']);
