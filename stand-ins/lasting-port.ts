import { randomInt } from 'node:crypto';

/** Below the ports that systems give to outgoing connections, so that it is free at the next start. */
export function lastingPort(): number {
  return randomInt(20_000, 32_000);
}
