import type { Account } from '../account/account.ts';

/** Whether there is an account that may have servers: their passwords need a secured connection. */
export function offersServers({ auth }: Pick<Account, 'auth'>): boolean {
  const { kind, routerUrl } = auth.current();
  return kind === 'signed-in' && /^https:/i.test(routerUrl);
}
