/** Signs the user in to the account and out of it. */

import { forgetSecret } from '../../services/log/secrets.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export function authMethods({
  account,
  settings,
  agent,
}: Pick<PortContext, 'account' | 'settings' | 'agent'>): PortHandlers<'auth'> {
  const { auth } = account;
  return {
    'auth.state': async () => auth.current(),
    async 'auth.signIn'(routerUrl) {
      // Whoever is signed in is refused below, and must not find another router after signing out.
      if (auth.key() === undefined) await settings.queued(() => settings.change({ routerUrl }));
      return auth.signIn(routerUrl);
    },
    'auth.cancelSignIn': async () => auth.cancelSignIn(),
    'auth.reopenBrowser': () => auth.reopenBrowser(),
    async 'auth.signOut'() {
      const key = account.key();
      const outcomes = await Promise.allSettled([auth.signOut(), agent.running?.shutdown()]);
      if (key !== undefined) forgetSecret(key);
      const failures = outcomes.flatMap(outcome =>
        outcome.status === 'rejected' ? [outcome.reason] : [],
      );
      const [failure] = failures;
      if (failures.length > 1) {
        throw new AggregateError(failures, 'sign-out cleanup failed', { cause: failure });
      }
      if (failure !== undefined) throw failure;
      return auth.current();
    },
  };
}
