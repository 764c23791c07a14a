/**
 * Runs the servers that tasks name in their launch files, in the environments of their chats. Each
 * start waits, for minutes at times: for its environment, for the user's leave, for the file. After
 * every wait it looks again whether it still may go on.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { commandLine, type LaunchEntry } from '../../../domain/preview-servers/launch-config.ts';
import {
  DEFAULT_LOG_LINES,
  isServerLive,
  MAX_SERVERS_PER_CHAT,
  type PreviewServer,
  SERVER_READY_TIMEOUT_MS,
} from '../../../domain/preview-servers/preview-server.ts';
import { RingLog } from '../../../domain/preview-servers/ring-log.ts';
import { InFlight } from '../../../shared/single-flight.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { PreviewPlace } from '../agent/chats/chat-places.ts';
import { redactSecrets } from '../log/secrets.ts';
import type { ServerHandle } from '../sandbox/sandbox-driver.ts';
import type { Language } from './launch-issue-texts.ts';
import {
  entryNamed,
  LaunchConfigError,
  readLaunchConfig,
  serverGuestCwd,
} from './read-launch-config.ts';
import { httpAnswers, loopbackPortBusy, probeUrl } from './server-readiness.ts';

const EXIT_TAIL_LINES = 20;
const READY_POLL_MS = 500;
/** What a server has started may keep its output open for ever. */
const LAST_WORDS_MS = 500;

export interface PreviewServersOptions {
  /** Starts the chat's environment when it isn't running. */
  readonly place: (chatId: string) => Promise<PreviewPlace>;
  /** Fails unless the start is allowed. */
  readonly approve: (
    chatId: string,
    entry: LaunchEntry,
    place: PreviewPlace,
    signal?: AbortSignal,
  ) => Promise<void>;
  readonly usable?: (chatId: string) => boolean;
  readonly emit: (server: PreviewServer) => void;
  /** A server turned ready, or ended by itself: then with the end of its output. */
  readonly notify?: (server: PreviewServer, logTail: string) => void;
  readonly language?: () => Language;
  readonly log?: (line: string) => void;
  readonly now?: () => number;
  readonly probe?: (url: string, signal: AbortSignal) => Promise<boolean>;
  readonly readyTimeoutMs?: number;
  readonly pollMs?: number;
  readonly portBusy?: (port: number) => Promise<boolean>;
}

interface RunningServer {
  server: PreviewServer;
  readonly log: RingLog;
  readonly environment: string;
  /** Ends the wait for its answer. */
  readonly abort: AbortController;
  launch: Promise<ServerHandle> | null;
  handle: ServerHandle | null;
  stop: Promise<void> | null;
  /** Whether the agent's own commands reach it. */
  reachableFromAgent: boolean;
}

export class PreviewServers {
  readonly #options: PreviewServersOptions;
  /** In the order in which each was first started; a restart keeps the place. */
  readonly #running = new Map<string, RunningServer>();
  readonly #starting = new InFlight<PreviewServer>();
  #closed = false;

  constructor(options: PreviewServersOptions) {
    this.#options = options;
  }

  /** Done when the server answers, or has failed: then its record says why. Joins a start under way. */
  start(chatId: string, name: string, signal?: AbortSignal): Promise<PreviewServer> {
    return this.#starting.run(keyOf(chatId, name), () => this.#start(chatId, name, signal));
  }

  /** Null: there was no such server. */
  async stop(chatId: string, name: string): Promise<PreviewServer | null> {
    const running = this.#running.get(keyOf(chatId, name));
    if (!running) return null;
    await this.#stop(running);
    return running.server;
  }

  list(chatId: string): readonly PreviewServer[] {
    return this.#of(chatId).map(({ server }) => server);
  }

  logs(chatId: string, name: string, lines = DEFAULT_LOG_LINES): string {
    const running = this.#running.get(keyOf(chatId, name));
    if (!running) throw new LaunchConfigError('server-not-in-task');
    return redactSecrets(running.log.tail(lines));
  }

  reachableFromAgent(chatId: string, name: string): boolean {
    return this.#running.get(keyOf(chatId, name))?.reachableFromAgent ?? false;
  }

  /** What the browsers of the chat may open on this computer. */
  liveOrigins(chatId: string): readonly string[] {
    return this.list(chatId).flatMap(({ status, url }) =>
      status === 'ready' && url !== null ? new URL(url).origin : [],
    );
  }

  /** The chat was put away: its servers end, and nothing of them is remembered. */
  async stopChat(chatId: string): Promise<void> {
    await allOf(
      this.#of(chatId).map(async running => {
        await this.#stop(running);
        const key = keyOf(chatId, running.server.name);
        if (this.#running.get(key) === running) this.#running.delete(key);
      }),
    );
  }

  /** The environment goes, or all of them: what was known of its servers stays. */
  async stopEnvironment(environment?: string): Promise<void> {
    const concerned = [...this.#running.values()].filter(
      running => environment === undefined || running.environment === environment,
    );
    await allOf(concerned.map(running => this.#stop(running)));
  }

  async closeAll(): Promise<void> {
    this.#closed = true;
    await this.stopEnvironment();
    this.#running.clear();
  }

  async #start(chatId: string, name: string, signal?: AbortSignal): Promise<PreviewServer> {
    const { approve, language, portBusy = loopbackPortBusy } = this.#options;
    const place = await this.#placeOf(chatId);
    if (!place.driver.spawnServer) throw new LaunchConfigError('driver-no-preview-servers');
    const source = { ...place, exec: place.driver.exec.bind(place.driver) };
    const config = await readLaunchConfig(source, language?.());
    const entry = entryNamed(config, name);
    const cwd = serverGuestCwd(place.guestFolder, entry);
    this.#assertRoom(chatId, name);

    await approve(chatId, entry, place, signal);
    this.#assertWanted(chatId, signal);
    const present = await this.#placeOf(chatId);
    const isSamePlace =
      present.environment === place.environment && present.guestFolder === place.guestFolder;
    if (!isSamePlace) throw new LaunchConfigError('task-environment-changed');

    const earlier = this.#running.get(keyOf(chatId, name));
    if (earlier) await this.#stop(earlier);
    this.#assertOpen();
    const sharesPorts = place.driver.capabilities.hostLoopback === 'direct';
    if (sharesPorts && (await portBusy(entry.port))) {
      throw new LaunchConfigError('port-taken-on-host');
    }
    this.#assertWanted(chatId, signal);
    this.#assertRoom(chatId, name);

    const running = this.#launch(chatId, entry, present, cwd);
    return this.#awaitAnswer(running, entry, signal);
  }

  async #placeOf(chatId: string): Promise<PreviewPlace> {
    this.#assertOpen();
    const place = await this.#options.place(chatId);
    this.#assertOpen();
    return place;
  }

  #assertOpen(): void {
    if (this.#closed) throw new LaunchConfigError('app-is-closing');
  }

  #assertWanted(chatId: string, signal: AbortSignal | undefined): void {
    this.#assertOpen();
    if (signal?.aborted) throw new Error('server-start-cancelled');
    if (this.#options.usable?.(chatId) === false) {
      throw new LaunchConfigError('servers-no-longer-usable');
    }
  }

  #assertRoom(chatId: string, name: string): void {
    const others = this.list(chatId).filter(server => isServerLive(server) && server.name !== name);
    if (others.length >= MAX_SERVERS_PER_CHAT) {
      throw new LaunchConfigError('servers-per-chat-limit');
    }
  }

  #launch(
    chatId: string,
    entry: LaunchEntry,
    { driver, environment }: PreviewPlace,
    cwd: string,
  ): RunningServer {
    const { name, port } = entry;
    const running: RunningServer = {
      server: {
        chatId,
        name,
        status: 'starting',
        port,
        url: null,
        command: commandLine(entry),
        startedAt: this.#now(),
        endedAt: null,
        exitCode: null,
        error: null,
      },
      log: new RingLog(),
      environment,
      abort: new AbortController(),
      launch: null,
      handle: null,
      stop: null,
      reachableFromAgent: false,
    };
    const spawn = async () => {
      // Whoever watches hears of the start before anything can have become of it.
      await Promise.resolve();
      const { command, args, env, extraPorts } = entry;
      const spec = { command: [command, ...args], cwd, env: { ...env }, port, extraPorts };
      const handle = await driver.spawnServer?.(spec);
      if (!handle) throw new LaunchConfigError('driver-no-preview-servers');
      running.handle = handle;
      const read = [handle.process.stdout, handle.process.stderr].map(stream => {
        stream.setEncoding('utf8');
        stream.on('data', (text: string) => running.log.append(text));
        stream.on('error', () => {});
        return new Promise(resolve => stream.once('close', resolve));
      });
      void handle.process.exited
        .catch(() => null)
        .then(async code => {
          // Its last words tell why it ended, and may arrive after the news of that.
          await Promise.race([Promise.all(read), pause(LAST_WORDS_MS)]);
          this.#exited(running, code);
        });
      return handle;
    };
    running.launch = spawn().finally(() => {
      running.launch = null;
    });
    this.#running.set(keyOf(chatId, name), running);
    this.#options.emit(running.server);
    return running;
  }

  async #awaitAnswer(
    running: RunningServer,
    entry: LaunchEntry,
    signal: AbortSignal | undefined,
  ): Promise<PreviewServer> {
    let handle: ServerHandle | null = null;
    try {
      handle = await running.launch;
    } catch (error) {
      if (!running.stop) this.#fail(running, messageOf(error));
    }
    await running.stop;
    if (!handle || running.server.status !== 'starting') return running.server;
    running.reachableFromAgent = handle.reachableFromAgent;
    this.#log(running, `started (${running.server.command})`);
    const failure = await this.#waitReady(running, handle.url, entry.readyPath, signal);
    await running.stop;
    if (failure === null || running.server.status !== 'starting') return running.server;
    this.#fail(running, failure);
    await this.#stop(running);
    return running.server;
  }

  /** Tells why it doesn't become ready; null when it has, or when somebody has ended the wait. */
  async #waitReady(
    running: RunningServer,
    url: string,
    readyPath: string,
    caller: AbortSignal | undefined,
  ): Promise<string | null> {
    const { probe = httpAnswers, readyTimeoutMs = SERVER_READY_TIMEOUT_MS } = this.#options;
    const address = probeUrl(url, readyPath);
    if (address === null) return 'server-ready-path-off-origin';
    const deadline = this.#now() + readyTimeoutMs;
    const own = running.abort.signal;
    const signal = caller ? AbortSignal.any([own, caller]) : own;
    while (!signal.aborted) {
      const answers = await probe(address, signal);
      if (signal.aborted) break;
      if (answers) {
        this.#update(running, { status: 'ready', url });
        this.#options.notify?.(running.server, '');
        return null;
      }
      if (this.#now() >= deadline) return 'server-not-ready';
      await pauseUnless(signal, this.#options.pollMs ?? READY_POLL_MS);
    }
    return own.aborted ? null : 'server-start-cancelled';
  }

  #stop(running: RunningServer): Promise<void> {
    if (running.stop) return running.stop;
    if (!running.handle && !running.launch) return Promise.resolve();
    running.abort.abort();
    const end = async () => {
      await running.launch?.catch(() => {});
      await running.handle?.process.kill();
      running.handle = null;
      running.reachableFromAgent = false;
      if (isServerLive(running.server)) {
        this.#update(running, { status: 'stopped', endedAt: this.#now(), url: null });
      }
      this.#log(running, 'stopped');
    };
    running.stop = end().finally(() => {
      running.stop = null;
    });
    return running.stop;
  }

  #exited(running: RunningServer, exitCode: number | null): void {
    const { chatId, name, status } = running.server;
    if (this.#running.get(keyOf(chatId, name)) !== running || running.stop) return;
    running.handle = null;
    running.reachableFromAgent = false;
    const ended = { exitCode, endedAt: this.#now(), url: null };
    if (status === 'starting') {
      this.#update(running, { ...ended, status: 'failed', error: 'server-exited-before-ready' });
    } else this.#update(running, { ...ended, status: 'exited' });
    running.abort.abort();
    if (status !== 'ready') return;
    this.#options.notify?.(running.server, redactSecrets(running.log.tail(EXIT_TAIL_LINES)));
  }

  #fail(running: RunningServer, error: string): void {
    if (isServerLive(running.server)) {
      this.#update(running, { status: 'failed', error, endedAt: this.#now() });
    }
    this.#log(running, `failed (${error})`);
  }

  #update(running: RunningServer, changes: Partial<PreviewServer>): void {
    running.server = { ...running.server, ...changes };
    this.#options.emit(running.server);
  }

  #of(chatId: string): readonly RunningServer[] {
    return [...this.#running.values()].filter(({ server }) => server.chatId === chatId);
  }

  #now(): number {
    return this.#options.now?.() ?? Date.now();
  }

  #log({ server }: RunningServer, text: string): void {
    this.#options.log?.(
      redactSecrets(`preview server ${server.name} of ${server.chatId}: ${text}`),
    );
  }
}

function keyOf(chatId: string, name: string): string {
  return `${chatId}\0${name}`;
}

/** Fails like the first that failed, but only when all have come to an end. */
async function allOf(ends: readonly Promise<void>[]): Promise<void> {
  await Promise.allSettled(ends);
  await Promise.all(ends);
}

function pauseUnless(signal: AbortSignal, ms: number): Promise<void> {
  return new Promise(resolve => {
    const end = () => {
      clearTimeout(timer);
      signal.removeEventListener('abort', end);
      resolve();
    };
    const timer = setTimeout(end, ms);
    signal.addEventListener('abort', end, { once: true });
  });
}
