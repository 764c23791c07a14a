/**
 * A small server in place of the user's own ones, for development and tests: its own part is thin, and
 * real engines do the work. It listens on this computer only.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { z } from 'zod';
import type { RemoteConnectionInput } from '../../src/domain/servers/remote-connections.ts';
import { writeFileAtomicSync } from '../../src/shared/node/atomic-write.ts';
import { type Certificate, keptCertificate, renewCertificate } from '../certificate.ts';
import { DirectServer } from './direct.ts';
import type { Fault } from './faults.ts';
import { Front } from './front.ts';
import { SERVER_USER } from './server-kind.ts';

export interface StandInServerOptions {
  /** Keeps all that the server has, from its port to the files of its projects. */
  readonly folder: string;
  readonly name?: string;
  readonly port?: number;
  /** Authorities that its engines trust beside those of the system: the stand-in router's. */
  readonly trusted?: string | undefined;
}

const stateSchema = z.object({
  name: z.string(),
  /** By which it would be found if it were on the web. */
  host: z.string(),
  port: z.int(),
  password: z.string(),
});
type State = z.infer<typeof stateSchema>;

export async function startStandInServer(options: StandInServerOptions): Promise<StandInServer> {
  const { folder } = options;
  const state = keptState(options);
  const certificate = await keptCertificate(folder, state.host);
  const server = new StandInServer(options, state, certificate);
  await server.comeBack();
  return server;
}

export class StandInServer implements AsyncDisposable {
  readonly username = SERVER_USER;
  readonly #folder: string;
  readonly #kind: DirectServer;
  readonly #front: Front;
  #state: State;
  #certificate: Certificate;

  constructor({ folder, trusted }: StandInServerOptions, state: State, certificate: Certificate) {
    this.#folder = folder;
    this.#state = state;
    this.#certificate = certificate;
    const password = () => this.#state.password;
    this.#kind = new DirectServer(folder, {
      trusted,
      get password() {
        return password();
      },
    });
    this.#front = new Front(certificate, this.#kind.route);
  }

  get name(): string {
    return this.#state.name;
  }

  get host(): string {
    return this.#state.host;
  }

  get port(): number {
    return this.#front.port;
  }

  get password(): string {
    return this.#state.password;
  }

  /** As PEM. */
  get certificate(): string {
    return this.#certificate.cert;
  }

  /** What a user types into the form. */
  get input(): RemoteConnectionInput {
    const { name, username, password, certificate: caPem } = this;
    const address = `https://localhost:${this.port}`;
    return { name, address, username, password, kind: 'opencode', caPem };
  }

  /** Spoils the next requests that it means. */
  cause(fault: Fault): void {
    this.#front.faults.add(fault);
  }

  /** Nobody answers at the port until it comes back; the engine goes on. */
  async goDown(): Promise<void> {
    await this.#front.close();
  }

  async comeBack(): Promise<void> {
    await this.#front.open(this.#state.port);
    this.#keep({ port: this.port });
  }

  async changePassword(password = newPassword()): Promise<void> {
    this.#keep({ password });
    await this.#kind.secretsChanged();
  }

  async changeCertificate(): Promise<void> {
    this.#certificate = await renewCertificate(this.#folder, this.host);
    await this.#front.changeCertificate(this.#certificate);
  }

  /** Gives its id. */
  addProject(name: string, files?: Readonly<Record<string, string>>): Promise<string> {
    return this.#kind.addProject(name, files);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.#front[Symbol.asyncDispose]();
    await this.#kind[Symbol.asyncDispose]();
  }

  #keep(change: Partial<State>): void {
    this.#state = { ...this.#state, ...change };
    writeFileAtomicSync(stateFileIn(this.#folder), JSON.stringify(this.#state, null, 2));
  }
}

function keptState({ folder, name, port }: StandInServerOptions): State {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const file = stateFileIn(folder);
  const kept = existsSync(file) ? stateSchema.parse(JSON.parse(readFileSync(file, 'utf8'))) : null;
  const number = randomBytes(3).toString('hex');
  return {
    name: name ?? kept?.name ?? 'Stand-in server',
    host: kept?.host ?? `server-${number}.tarn-verdal.test`,
    port: port ?? kept?.port ?? 0,
    password: kept?.password ?? newPassword(),
  };
}

function stateFileIn(folder: string): string {
  return join(folder, 'server.json');
}

/** As long as an enrolled server must have it. */
function newPassword(): string {
  return randomBytes(24).toString('base64url');
}
