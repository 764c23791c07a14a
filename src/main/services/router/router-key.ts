import { ROUTER_KEY_PREFIX } from '../../../shared/build-settings.ts';

const ROUTER_KEY = new RegExp(`^${ROUTER_KEY_PREFIX}_[A-Za-z0-9_-]{20,}$`);

export function isRouterKey(value: unknown): value is string {
  return typeof value === 'string' && ROUTER_KEY.test(value);
}
