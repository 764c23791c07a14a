/**
 * A small server in place of the user's own ones, for development and tests: its own part is thin, and
 * real engines do the work. It listens on this computer only.
 */
import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { z } from 'zod';
import type {
  ConnectionKind,
  RemoteConnectionInput,
} from '../../src/domain/servers/remote-connections.ts';
import { type Certificate, keptCertificate, renewCertificate } from '../certificate.ts';
import { KeptState } from '../kept-state.ts';
import { lastingPort } from '../lasting-port.ts';
import { DirectServer } from './direct.ts';
import type { Fault } from './faults.ts';
import { Front, type OwnRequest } from './front.ts';
import { cloudRules } from './managed/cloud.ts';
import type { ServerRouter } from './managed/engine-models.ts';
import { ManagedServer } from './managed/managed-server.ts';
import { supervisorRules } from './managed/supervisor.ts';
import { SERVER_USER } from './server-kind.ts';

export interface StandInServerOptions {
  /** Keeps all that the server has, from its port to the files of its projects. */
  readonly folder: string;
  readonly name?: string;
  readonly port?: number;
  /**
   * "opencode": the engine itself, for everybody who knows the password. "supervisor": an engine for
   * each task. "cloud": the same as a region of the managed cloud.
   */
  readonly kind?: ConnectionKind;
  /** It was never updated, and takes skills and connectors as the first servers did. */
  readonly isOld?: boolean;
  /** In place of one of its own. */
  readonly certificate?: Certificate;
  /** Where the engines of the latter find their models. */
  readonly router?: ServerRouter;
  /** Authorities that its engines trust beside those of the system: the stand-in router's. */
  readonly trusted?: string | undefined;
}

const HOSTS = '*.tarn-verdal.test';

const stateSchema = z.object({
  name: z.string(),
  port: z.int(),
  password: z.string(),
});
type State = z.infer<typeof stateSchema>;

export async function startStandInServer(options: StandInServerOptions): Promise<StandInServer> {
  const { folder } = options;
  const kept = keptState(options);
  const certificate = options.certificate ?? (await keptCertificate(folder, HOSTS));
  const server = new StandInServer(options, kept, certificate);
  await server.comeBack();
  return server;
}

export class StandInServer implements AsyncDisposable {
  readonly username = SERVER_USER;
  readonly #folder: string;
  readonly kind: ConnectionKind;
  readonly #work: DirectServer | ManagedServer;
  readonly #front: Front;
  readonly #kept: KeptState<State>;
  #certificate: Certificate;

  constructor(
    { folder, trusted, router, kind = 'opencode', isOld }: StandInServerOptions,
    kept: KeptState<State>,
    certificate: Certificate,
  ) {
    this.#folder = folder;
    this.#kept = kept;
    this.#certificate = certificate;
    this.kind = kind;
    const secrets = {
      trusted,
      get password() {
        return kept.value.password;
      },
    };
    const rules = kind === 'cloud' ? cloudRules(secrets) : supervisorRules(secrets);
    this.#work =
      kind === 'opencode'
        ? new DirectServer(folder, secrets, isOld)
        : new ManagedServer({ folder, rules, router, trusted });
    this.#front = new Front(certificate, this.#work.route);
  }

  get name(): string {
    return this.#kept.value.name;
  }

  /** By which it would be found if it were on the web; the application finds the port in it. */
  get host(): string {
    return `port-${this.port}.tarn-verdal.test`;
  }

  get port(): number {
    return this.#front.port;
  }

  get password(): string {
    return this.#kept.value.password;
  }

  /** As PEM. */
  get certificate(): string {
    return this.#certificate.cert;
  }

  /** What a user types into the form. */
  get input(): RemoteConnectionInput {
    const { name, username, password, kind, certificate: caPem } = this;
    const address = `https://localhost:${this.port}`;
    return { name, address, username, password, kind, caPem };
  }

  /** The listener hears of every request that no engine answers, before it is answered. */
  onRequest(listener: (request: OwnRequest) => void): void {
    this.#front.onRequest = listener;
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
    await this.#front.open(this.#kept.value.port);
    this.#keep({ port: this.port });
  }

  /** The lines of terminals break, and nothing else. */
  cutLines(): void {
    this.#front.cutLines();
  }

  async changePassword(password = newPassword()): Promise<void> {
    this.#keep({ password });
    await this.#work.secretsChanged();
  }

  async changeCertificate(): Promise<void> {
    this.#certificate = await renewCertificate(this.#folder, HOSTS);
    await this.#front.changeCertificate(this.#certificate);
  }

  /** Gives its id. */
  addProject(name: string, files?: Readonly<Record<string, string>>): Promise<string> {
    return this.#work.addProject(name, files);
  }

  /** Goes on with the task in a new generation, as after a crash of the server. */
  async startEnvironmentAnew(id: string): Promise<void> {
    if (this.#work instanceof ManagedServer) await this.#work.environments.startAnew(id);
  }

  /** Keeps the messages of its outboxes from the engines until then. */
  holdMessages(until: Promise<unknown>): void {
    if (this.#work instanceof ManagedServer) this.#work.outboxes.mayGive = until;
  }

  /** As a task would that leaves these files in the project; gives its stopped environment. */
  async leaveResult(projectId: string, files: Readonly<Record<string, string>>): Promise<string> {
    if (this.#work instanceof ManagedServer) return this.#work.leaveResult(projectId, files);
    throw new Error('only managed servers keep results');
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.#front[Symbol.asyncDispose]();
    await this.#work[Symbol.asyncDispose]();
  }

  #keep(change: Partial<State>): void {
    Object.assign(this.#kept.value, change);
    this.#kept.save();
  }
}

function keptState({ folder, name, port }: StandInServerOptions): KeptState<State> {
  const kept = new KeptState<State>(join(folder, 'server.json'), stateSchema, {
    name: 'Stand-in server',
    port: lastingPort(),
    password: newPassword(),
  });
  Object.assign(kept.value, name && { name }, port && { port });
  return kept;
}

/** As long as an enrolled server must have it. */
function newPassword(): string {
  return randomBytes(24).toString('base64url');
}
