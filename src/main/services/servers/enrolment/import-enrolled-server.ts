import { portErrorCode, VerdalError } from '../../../../domain/ports/port-errors.ts';
import type {
  NameSource,
  RemoteConnectionInfo,
} from '../../../../domain/servers/remote-connections.ts';
import { sameServerAddress } from '../../../../domain/servers/server-address.ts';
import { accountBindingIdentity } from '../../account/account-identity.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';
import type { RemoteTarnLink } from '../router-link/remote-tarn-link.ts';
import type { AccountBindings } from './account-bindings.ts';
import { IMPORT_CANCELLED } from './remote-server-enrollment.ts';
import type { EnrolledCredential } from './server-credential.ts';

const OPENCODE_SERVER_USER = 'opencode';

export interface ImportDependencies {
  readonly connections: RemoteConnections;
  readonly link: Pick<RemoteTarnLink, 'adoptEnrolled'>;
  readonly bindings: AccountBindings;
  /** The account that is signed in now. */
  readonly identity: () => string | null;
  readonly forgetRecovery: (serverId: string) => void;
}

/**
 * Saves a server of the account here and takes over its router key. What fails after the server is
 * saved leaves it bound, and is tried again later.
 */
export async function importEnrolledServer(
  credential: EnrolledCredential,
  isWanted: () => boolean,
  { connections, link, bindings, identity, forgetRecovery }: ImportDependencies,
): Promise<RemoteConnectionInfo> {
  const { id: serverId, address, certificatePem, certificateSha256, routerUrl, user } = credential;
  const account = accountBindingIdentity(routerUrl, user.email);
  const reference = { identity: account, serverId };
  const assertWanted = () => {
    if (!isWanted() || bindings.get(reference)?.ignored) throw new VerdalError(IMPORT_CANCELLED);
    if (identity() !== account) throw new VerdalError('remote-router-account-mismatch');
  };

  assertWanted();
  const known = await knownConnection();
  assertWanted();
  const managed = credential.workspaceId !== undefined && ({ managed: 'tarn-cloud' } as const);
  const input = {
    name: credential.name,
    address,
    username: OPENCODE_SERVER_USER,
    password: credential.password,
    caPem: certificatePem,
    kind: 'opencode',
    ...managed,
  } as const;
  // A new password ends the link: whatever stops us before it stands again, it is to be made up for.
  const earlier = bindings.get(reference);
  if (earlier?.ready) {
    bindings.set(reference, { ...earlier, ready: false });
    bindings.save();
  }
  const { id: connectionId, error } = await savedConnection();
  assertWanted();
  if (!isSaved(connectionId)) throw new VerdalError(IMPORT_CANCELLED);
  if (error === 'remote-connection-failed') connections.retryLater(connectionId);

  for (const [other, binding] of bindings.forAccount(account)) {
    if (other === serverId || binding.ignored || binding.connectionId !== connectionId) continue;
    bindings.delete({ identity: account, serverId: other });
    forgetRecovery(other);
  }
  const binding = { connectionId, fingerprint: certificateSha256 };
  bindings.set(reference, binding);
  bindings.save();

  const { tarnKey: key, keyId } = credential;
  const state = await link.adoptEnrolled(connectionId, { routerUrl, key, keyId, user });
  assertWanted();
  if (state.status !== 'linked') {
    throw new VerdalError(state.error ?? 'remote-router-provisioning-unconfirmed');
  }
  bindings.set(reference, { ...binding, ready: true });
  bindings.save();
  return connections.get(connectionId);

  async function savedConnection(): Promise<RemoteConnectionInfo> {
    try {
      return known
        ? await connections.replaceEnrolled(known, input, nameSourceOf(credential))
        : await connections.add(input, nameSourceOf(credential));
    } catch (error) {
      if (portErrorCode(error) !== 'unknown-remote-connection') throw error;
      // The user removed it while it connected, when nothing told yet that it is the account's.
      if (isWanted()) {
        const connectionId = known ?? '';
        bindings.set(reference, { connectionId, fingerprint: certificateSha256, ignored: true });
        bindings.save();
      }
      throw new VerdalError(IMPORT_CANCELLED);
    }
  }

  function isSaved(id: string): boolean {
    return connections.list().some(server => server.id === id);
  }

  /** The server may be here already: added by hand, or enrolled anew under another id. */
  async function knownConnection(): Promise<string | undefined> {
    const bound = bindings.get(reference)?.connectionId;
    if (bound !== undefined && isSaved(bound)) return bound;
    const there = connections
      .list()
      .filter(server => server.kind === 'opencode' && sameServerAddress(server.address, address));
    for (const { id } of there) {
      if (await connections.matchesCertificate(id, certificatePem)) return id;
    }
    const others = [...bindings.forAccount(account).values()].filter(({ ignored }) => !ignored);
    return there.find(({ id }) => others.some(other => other.connectionId === id))?.id;
  }
}

/** The router names servers after their address until somebody gives them a name. */
function nameSourceOf({ workspaceId, name, address }: EnrolledCredential): NameSource {
  const isAutomatic = workspaceId !== undefined || name === `VPS ${new URL(address).hostname}`;
  return isAutomatic ? 'automatic' : 'custom';
}
