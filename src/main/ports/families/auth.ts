/** Signs the user in to the account and out of it. */

import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export function authMethods({
  account,
  settings,
  signOut,
}: Pick<PortContext, 'account' | 'settings' | 'signOut'>): PortHandlers<'auth'> {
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
      await signOut.run(account);
      return auth.current();
    },
  };
}
