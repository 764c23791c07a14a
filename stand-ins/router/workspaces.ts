/** The cloud workspace that each account may have: a server that the router makes, wakes and ends. */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { z } from 'zod';
import type { AccountUser } from '../../src/domain/account/auth-state.ts';
import {
  type CloudWorkspace,
  cloudWorkspaceSchema,
} from '../../src/domain/servers/account-servers.ts';
import { SerialQueue } from '../../src/shared/serial-queue.ts';
import { messageOf } from '../../src/shared/unknown-values.ts';
import { KeptState } from '../kept-state.ts';
import type { AccountServers } from './account-servers.ts';
import { HttpFailure } from './http-failure.ts';

const rowSchema = z.object({
  email: z.string(),
  /** Told as part of the workspace only once it runs. */
  serverId: z.uuid(),
  workspace: cloudWorkspaceSchema,
});
type Row = z.infer<typeof rowSchema>;

export class Workspaces {
  readonly #servers: AccountServers;
  readonly #kept: KeptState<{ rows: Row[] }>;
  readonly #changes = new SerialQueue();

  constructor(folder: string | undefined, servers: AccountServers) {
    this.#servers = servers;
    const file = folder ? join(folder, 'workspaces.json') : null;
    this.#kept = new KeptState(file, z.object({ rows: z.array(rowSchema) }), { rows: [] });
  }

  /** Once the servers of earlier runs answer: those that slept sleep on. */
  async start(): Promise<void> {
    for (const { email, workspace } of this.#kept.value.rows) {
      if (workspace.state === 'sleeping') await this.put(email, 'sleeping');
      else await this.#run(email);
    }
  }

  of(email: string): CloudWorkspace | null {
    return this.#rowOf(email)?.workspace ?? null;
  }

  /** Makes or wakes it; that it runs is told later. */
  ensure(user: AccountUser): Promise<CloudWorkspace> {
    const { email } = user;
    return this.#changes.run(email, async () => {
      const known = this.of(email);
      if (known && known.state !== 'sleeping' && known.state !== 'failed') return known;
      const workspace = known ? this.#change(email, { state: 'waking' }) : await this.#create(user);
      this.#changes
        .run(email, () => this.#run(email))
        .catch(error => console.error(`A stand-in workspace doesn't run: ${messageOf(error)}`));
      return workspace;
    });
  }

  /** "sleeping": its server answers no more until somebody wakes it. "failed" is only told. */
  put(email: string, state: 'sleeping' | 'failed'): Promise<void> {
    return this.#changes.run(email, async () => {
      const server = await this.#servers.get(email, this.#known(email).serverId);
      if (state === 'sleeping') await server.goDown();
      this.#change(email, { state });
    });
  }

  remove(email: string, id: string): Promise<void> {
    return this.#changes.run(email, async () => {
      const { workspace, serverId } = this.#known(email);
      if (workspace.id !== id) throw noWorkspace();
      this.#change(email, { state: 'deleting' });
      await this.#servers.remove(email, serverId);
      const { value } = this.#kept;
      value.rows = value.rows.filter(row => row.email !== email);
      this.#kept.save();
    });
  }

  async #create(user: AccountUser): Promise<CloudWorkspace> {
    const id = randomUUID();
    const { serverId, server } = await this.#servers.enrol(user, id);
    const { host } = server;
    const workspace: CloudWorkspace = {
      id,
      state: 'creating',
      domain: host,
      address: `https://${host}`,
      createdAt: Date.now(),
    };
    this.#kept.value.rows.push({ email: user.email, serverId, workspace });
    this.#kept.save();
    return workspace;
  }

  async #run(email: string): Promise<void> {
    const { serverId } = this.#known(email);
    await (await this.#servers.get(email, serverId)).comeBack();
    this.#change(email, { state: 'running', serverId });
  }

  #change(email: string, change: Partial<CloudWorkspace>): CloudWorkspace {
    const row = this.#known(email);
    row.workspace = { ...row.workspace, ...change };
    this.#kept.save();
    return row.workspace;
  }

  #known(email: string): Row {
    const row = this.#rowOf(email);
    if (!row) throw noWorkspace();
    return row;
  }

  #rowOf(email: string): Row | undefined {
    return this.#kept.value.rows.find(row => row.email === email);
  }
}

function noWorkspace(): HttpFailure {
  return new HttpFailure({ refuse: 404, message: 'No such workspace' });
}
