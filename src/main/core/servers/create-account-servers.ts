/** Wires what the account knows of servers: their router keys, and how they come to this computer. */
import { join } from 'node:path';
import type { CloudWorkspace } from '../../../domain/servers/account-servers.ts';
import { APPLICATION_NAME } from '../../../shared/build-settings.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { accountBindingIdentity } from '../../services/account/account-identity.ts';
import { log } from '../../services/log/log.ts';
import type { RemoteConnections } from '../../services/servers/connections/remote-connections.ts';
import { AccountBindings } from '../../services/servers/enrolment/account-bindings.ts';
import { importEnrolledServer } from '../../services/servers/enrolment/import-enrolled-server.ts';
import { RemoteAccountSync } from '../../services/servers/enrolment/remote-account-sync.ts';
import { RemoteServerEnrollment } from '../../services/servers/enrolment/remote-server-enrollment.ts';
import { RemoteServerRecovery } from '../../services/servers/enrolment/remote-server-recovery.ts';
import { RemoteTarnLink } from '../../services/servers/router-link/remote-tarn-link.ts';
import type { Account } from '../account/account.ts';
import { systemBrowser } from '../account/system-browser.ts';
import type { Profile } from '../open-profile.ts';
import { offersServers } from './offers-servers.ts';

export interface AccountServersOptions
  extends Pick<Profile, 'platform' | 'settings' | 'store' | 'userData'> {
  readonly account: Pick<Account, 'auth' | 'vault' | 'clientFor'>;
}

export type AccountServers = ReturnType<typeof createAccountServers>;

export function createAccountServers(
  { platform, settings, store, userData, account }: AccountServersOptions,
  connections: RemoteConnections,
) {
  const { auth, vault, clientFor } = account;
  const link = new RemoteTarnLink({
    folder: join(userData, 'server-auth'),
    vault,
    openExternal: systemBrowser(platform),
    clientFor,
    auth,
    connections,
    version: platform.version,
  });
  connections.setRouterLink(link);
  const bindings = new AccountBindings(store);
  const enrollment = new RemoteServerEnrollment({
    auth,
    importCredential: (credential, isWanted) =>
      importEnrolledServer(credential, isWanted, {
        connections,
        link,
        bindings,
        identity,
        forgetRecovery: serverId => recovery.forget(serverId),
      }),
  });
  const recovery = new RemoteServerRecovery({
    verify: id => link.restoreRouter(id),
    provision: id => link.refreshRouter(id),
    redeem: serverId => enrollment.importServer(serverId),
  });
  const sync = new RemoteAccountSync({
    identity: () => (offersServers(account) ? identity() : null),
    async list() {
      const servers = await enrollment.list();
      if (servers.length > 0 && !connections.list().some(({ managed }) => managed)) {
        enrollment.currentWorkspace().then(markWorkspace, () => {});
      }
      return servers;
    },
    imported(account, serverId) {
      const binding = bindings.get({ identity: account, serverId });
      return binding !== undefined && (binding.ignored || connectionOf(binding) !== undefined);
    },
    listed(account, { id: serverId, workspaceId }) {
      const binding = bindings.get({ identity: account, serverId });
      if (binding && workspaceId) connections.markManaged(binding.connectionId, 'tarn-cloud');
    },
    recoverServer,
    importServer: serverId => enrollment.importServer(serverId),
    onSignInRequired: askToSignIn,
  });
  return { link, bindings, identity, enrollment, recovery, sync, markWorkspace, connectionOf };

  /** The account that is signed in. */
  function identity(): string | null {
    const state = auth.current();
    if (state.kind !== 'signed-in') return null;
    return accountBindingIdentity(state.routerUrl, state.user.email);
  }

  function connectionOf({ connectionId }: { readonly connectionId: string }) {
    return connections.list().find(({ id }) => id === connectionId);
  }

  function markWorkspace(workspace: CloudWorkspace | null): void {
    for (const { id, kind, address } of connections.list()) {
      if (kind !== 'opencode' || URL.parse(address)?.hostname !== workspace?.domain) continue;
      connections.markManaged(id, 'tarn-cloud');
    }
  }

  async function recoverServer(serverId: string): Promise<void> {
    const account = identity();
    const reference = account !== null && { identity: account, serverId };
    const binding = reference && bindings.get(reference);
    if (!binding || binding.ignored) return;
    const isReady = await recovery.recover(serverId, binding.ready ?? false, connectionOf(binding));
    const now = bindings.get(reference);
    if (!isReady || !now || now.ready || now.ignored || identity() !== account) return;
    bindings.set(reference, { ...now, ready: true });
    bindings.save();
  }

  function askToSignIn(): void {
    const { doc, quietNotifications } = settings;
    if (!platform.notifications.isSupported()) return;
    try {
      const notification = platform.notifications.create({
        title: APPLICATION_NAME,
        body:
          settings.language() === 'en'
            ? 'Sign in to Tarn again to sync your servers. Open Settings → Servers and renew your sign-in.'
            : 'Войдите в Tarn заново, чтобы получать свои серверы. Откройте Настройки → Серверы и подтвердите вход.',
        silent: quietNotifications || doc.notificationSound === false,
      });
      notification.events.subscribe(({ type }) => {
        if (type === 'click') platform.showWindow();
      });
      notification.show();
    } catch (error) {
      log(`account server discovery requires explicit sign-in renewal (${messageOf(error)})`);
    }
  }
}
