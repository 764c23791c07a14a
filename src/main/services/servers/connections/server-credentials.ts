/** Opens the sealed passwords of the servers, and keeps those in use from every log and text. */
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { remoteConnectionInputSchema } from '../../../../domain/servers/remote-connections.ts';
import { OperationEpochs } from '../../../../shared/operation-epochs.ts';
import { InFlight } from '../../../../shared/single-flight.ts';
import type { Vault } from '../../account/vault.ts';
import { forgetSecret, rememberSecret } from '../../log/secrets.ts';
import { type RemoteCredential, remoteCredentialSchema } from './credential.ts';
import type { SavedServer, SavedServers } from './saved-servers.ts';

export interface UnlockedCredential {
  /** The whole header. */
  readonly authorization: string;
  readonly password: string;
  readonly caPem?: string;
}

export class ServerCredentials {
  readonly #saved: SavedServers;
  readonly #vault: Vault;
  readonly #unlocked = new Map<string, UnlockedCredential>();
  readonly #unlocking = new InFlight<UnlockedCredential>();
  readonly #locks = new OperationEpochs('remote-operation-cancelled');

  constructor(saved: SavedServers, vault: Vault) {
    this.#saved = saved;
    this.#vault = vault;
  }

  async assertAvailable(): Promise<void> {
    if (await this.#vault.isAvailable()) return;
    throw new VerdalError('remote-secure-storage-required');
  }

  async seal(credential: RemoteCredential): Promise<string> {
    rememberSecret(credential.password, credential);
    try {
      const sealed = await this.#vault.encrypt(JSON.stringify(credential));
      return Buffer.from(sealed).toString('base64');
    } finally {
      forgetSecret(credential.password, credential);
    }
  }

  async read(id: string): Promise<RemoteCredential> {
    return this.#open(this.#saved.get(id));
  }

  /** Whatever wants the same server's password meanwhile waits for the one answer of the keyring. */
  async unlock(id: string): Promise<UnlockedCredential> {
    return this.#unlocked.get(id) ?? this.#unlocking.run(id, () => this.#unlock(id));
  }

  lock(id: string): void {
    this.#locks.advance(id);
    this.#unlocking.forget(id);
    const held = this.#unlocked.get(id);
    if (!held) return;
    this.#unlocked.delete(id);
    for (const secret of secretsOf(held)) forgetSecret(secret, held);
  }

  close(): void {
    this.#locks.close();
    for (const id of [...this.#unlocked.keys()]) this.lock(id);
  }

  async #unlock(id: string): Promise<UnlockedCredential> {
    const server = this.#saved.get(id);
    const assertCurrent = this.#locks.capture(id);
    const unlocked = unlockedFrom(server, await this.#open(server));
    assertCurrent();
    for (const secret of secretsOf(unlocked)) rememberSecret(secret, unlocked);
    this.#unlocked.set(id, unlocked);
    return unlocked;
  }

  async #open({ credential }: SavedServer): Promise<RemoteCredential> {
    await this.assertAvailable();
    return credentialFrom(await this.#vault.decrypt(Buffer.from(credential, 'base64')));
  }
}

/** What a parser says about a text that it can't read would repeat the password. */
function credentialFrom(text: string): RemoteCredential {
  try {
    return remoteCredentialSchema.parse(JSON.parse(text));
  } catch {
    throw new VerdalError('remote-credential-damaged');
  }
}

function unlockedFrom(
  { metadata }: SavedServer,
  { password, caPem, cloud }: RemoteCredential,
): UnlockedCredential {
  const { name, address, username, kind } = metadata;
  const own = { ...(caPem !== undefined && { caPem }) };
  remoteConnectionInputSchema.parse({ name, address, username, kind, password, ...own });
  if (kind !== 'cloud') {
    const user = Buffer.from(`${username}:${password}`).toString('base64');
    return { authorization: `Basic ${user}`, password, ...own };
  }
  if (!cloud || cloud.expiresAt <= Date.now()) throw new VerdalError('remote-cloud-token-expired');
  return { authorization: `Bearer ${password}`, password, ...own };
}

function secretsOf({ authorization, password }: UnlockedCredential): readonly string[] {
  return [authorization, password];
}
