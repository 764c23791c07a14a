import { AsyncLocalStorage } from 'node:async_hooks';

/** Whether the running port call is refused over its limits; it follows the call through awaits. */
export const callLimits = new AsyncLocalStorage<boolean>();

/** Outside any call the limits are strict. */
export function strictLimitsOfCall(): boolean {
  return callLimits.getStore() ?? true;
}
