/** The checks of what is asked of another computer of the user. */
import { PEER_DEVICE_ID_PATTERN } from '../../../domain/computers/devices.ts';
import { choice, fail } from './ipc-validate.ts';

export function deviceId(value: unknown): string {
  return typeof value === 'string' && PEER_DEVICE_ID_PATTERN.test(value)
    ? value
    : fail('deviceId is not a device id');
}

/** From afar nothing is allowed for a whole chat. */
export const peerDecision = choice('decision', ['once', 'reject']);
