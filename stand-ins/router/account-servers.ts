/** The servers that belong to the accounts: real stand-in servers, each with a router key of its own. */
import { randomUUID } from 'node:crypto';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { z } from 'zod';
import type { AccountUser } from '../../src/domain/account/auth-state.ts';
import type { AccountServer } from '../../src/domain/servers/account-servers.ts';
import { fingerprintOf } from '../certificate.ts';
import { KeptState } from '../kept-state.ts';
import type { StandInServer } from '../server/start.ts';
import type { Accounts } from './accounts.ts';
import { HttpFailure } from './http-failure.ts';

const enrolledSchema = z.object({
  id: z.uuid(),
  email: z.string(),
  /** The server has it, too, and every computer of the account gets the same. */
  key: z.string(),
  keyId: z.uuid(),
  workspaceId: z.uuid().optional(),
});
type Enrolled = z.infer<typeof enrolledSchema>;

export interface EnrolledServer {
  /** By which the account knows it. */
  readonly serverId: string;
  readonly server: StandInServer;
}

export interface AccountServersOptions {
  /** Keeps the servers with all that they have. */
  readonly folder: string | undefined;
  readonly accounts: Accounts;
  /** The router's own certificate, which the engines of the servers must trust. */
  readonly certificate: () => Promise<string>;
}

export class AccountServers implements AsyncDisposable {
  readonly #options: AccountServersOptions;
  readonly #kept: KeptState<{ servers: Enrolled[] }>;
  readonly #running = new Map<string, Promise<StandInServer>>();
  #temporaryFolder: string | undefined;

  constructor(options: AccountServersOptions) {
    this.#options = options;
    const file = options.folder ? join(options.folder, 'servers.json') : null;
    const schema = z.object({ servers: z.array(enrolledSchema) });
    this.#kept = new KeptState(file, schema, { servers: [] });
  }

  /** Those of earlier runs answer again. */
  async start(): Promise<void> {
    await Promise.all(this.#kept.value.servers.map(({ id }) => this.#serverOf(id)));
  }

  /** What an administrator does on a server that is to belong to the account. */
  async enrol(user: AccountUser, workspaceId?: string): Promise<EnrolledServer> {
    const id = randomUUID();
    const server = await this.#serverOf(id);
    const { key, keyId } = this.#options.accounts.issueKey(user, nameOf(server));
    const enrolled: Enrolled = {
      id,
      email: user.email,
      key,
      keyId,
      ...(workspaceId && { workspaceId }),
    };
    this.#kept.value.servers.push(enrolled);
    this.#kept.save();
    return { serverId: id, server };
  }

  list(email: string): Promise<readonly AccountServer[]> {
    const own = this.#kept.value.servers.filter(server => server.email === email);
    return Promise.all(own.map(server => this.#describe(server)));
  }

  get(email: string, id: string): Promise<StandInServer> {
    return this.#serverOf(this.#find(email, id).id);
  }

  /** All that a computer of the account needs to work with the server. */
  async redeem(email: string, id: string) {
    const enrolled = this.#find(email, id);
    const server = await this.#serverOf(id);
    return {
      ...(await this.#describe(enrolled)),
      password: server.password,
      certificatePem: server.certificate,
      tarnKey: enrolled.key,
    };
  }

  /** It ends, and its key with it. */
  async remove(email: string, id: string): Promise<void> {
    const enrolled = this.#find(email, id);
    const { value } = this.#kept;
    value.servers = value.servers.filter(server => server !== enrolled);
    this.#kept.save();
    this.#options.accounts.revoke(enrolled.keyId);
    const server = await this.#running.get(id);
    this.#running.delete(id);
    await server?.[Symbol.asyncDispose]();
    await rm(this.#folderOf(id), { recursive: true, force: true });
  }

  async [Symbol.asyncDispose](): Promise<void> {
    const running = await Promise.all(this.#running.values());
    await Promise.all(running.map(server => server[Symbol.asyncDispose]()));
    if (this.#temporaryFolder) await rm(this.#temporaryFolder, { recursive: true, force: true });
  }

  #find(email: string, id: string): Enrolled {
    const found = this.#kept.value.servers.find(
      server => server.id === id && server.email === email,
    );
    if (!found) throw new HttpFailure({ refuse: 404, message: 'No such server' });
    return found;
  }

  async #describe(enrolled: Enrolled): Promise<AccountServer> {
    const { id, workspaceId } = enrolled;
    const server = await this.#serverOf(id);
    this.#renewKey(enrolled, server);
    return {
      id,
      name: nameOf(server),
      address: `https://${server.host}`,
      certificateSha256: fingerprintOf({ cert: server.certificate }),
      keyId: enrolled.keyId,
      ready: true,
      ...(workspaceId && { workspaceId }),
    };
  }

  /** Whoever unlinks the server from the router revokes its key, and the server asks for another. */
  #renewKey(enrolled: Enrolled, server: StandInServer): void {
    const { accounts } = this.#options;
    if (accounts.idOf(enrolled.key)) return;
    const { email } = enrolled;
    const { key, keyId } = accounts.issueKey({ name: email, email }, nameOf(server));
    Object.assign(enrolled, { key, keyId });
    this.#kept.save();
  }

  #serverOf(id: string): Promise<StandInServer> {
    const running = this.#running.get(id) ?? this.#startServer(id);
    this.#running.set(id, running);
    return running;
  }

  async #startServer(id: string): Promise<StandInServer> {
    // Most runs of the router have no servers.
    const { startStandInServer } = await import('../server/start.ts');
    return startStandInServer({
      folder: this.#folderOf(id),
      trusted: await this.#options.certificate(),
    });
  }

  #folderOf(id: string): string {
    return join(this.root(), 'servers', id);
  }

  /** For all that the router's servers keep; it goes with the router where that keeps nothing. */
  root(): string {
    const { folder } = this.#options;
    this.#temporaryFolder ??= folder ? undefined : mkdtempSync(join(tmpdir(), 'tarn-verdal-'));
    return folder ?? this.#temporaryFolder ?? '';
  }
}

/** As a server is called whose administrator gives it no name. */
function nameOf({ host }: StandInServer): string {
  return `VPS ${host}`;
}
