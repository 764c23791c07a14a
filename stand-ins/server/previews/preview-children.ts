/** Runs the servers that a project's launch file names, as children of ours. */
import { readFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { dirname, join, posix } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';
import {
  commandLine,
  LAUNCH_CONFIG_PATH,
  type LaunchEntry,
  parseLaunchConfig,
} from '../../../src/domain/preview-servers/launch-config.ts';
import { SERVER_READY_TIMEOUT_MS } from '../../../src/domain/preview-servers/preview-server.ts';
import { RingLog } from '../../../src/domain/preview-servers/ring-log.ts';
import { DIRECT_PROJECTS_DIRECTORY } from '../../../src/domain/servers/server-tasks.ts';
import { parsed, Refusal } from '../answer.ts';
import { type BoxedProgram, GUEST_HOME, GUEST_PATH, startInBox } from '../box.ts';
import type { ProjectPlaces } from '../projects/project-places.ts';

const GUEST_PROGRAMS = '/opt/programs';
const LOOK_AGAIN_MS = 50;

const placeSchema = z.object({ directory: z.string().startsWith('/') });
const namedSchema = placeSchema.extend({ name: z.string() });
const startSchema = namedSchema.extend({ command: z.string() });
const logSchema = namedSchema.extend({ lines: z.int().min(1).max(2000).optional() });

interface Running {
  readonly program: BoxedProgram;
  readonly output: RingLog;
  readonly startedAt: number;
  status: 'starting' | 'ready' | 'exited' | 'failed' | 'stopped';
  exitCode: number | null;
  endedAt: number | null;
}

export class PreviewChildren implements AsyncDisposable {
  readonly #places: ProjectPlaces;
  readonly #home: string;
  /** By directory and name. */
  readonly #running = new Map<string, Running>();

  constructor(places: ProjectPlaces, home: string) {
    this.#places = places;
    this.#home = home;
  }

  readonly operations = {
    'servers.list': async (payload: unknown) => {
      const { directory } = parsed(placeSchema, payload);
      const entries = await this.#entries(directory);
      return { servers: entries.map(entry => this.#rowOf(directory, entry)) };
    },

    'servers.start': async (payload: unknown) => {
      const { directory, name, command } = parsed(startSchema, payload);
      const entry = (await this.#entries(directory)).find(listed => listed.name === name);
      if (!entry || commandLine(entry) !== command) return { refused: `no such server: ${name}` };
      const { status } = this.#running.get(keyOf(directory, name)) ?? {};
      if (status !== 'starting' && status !== 'ready') await this.#start(directory, entry);
      return { server: this.#rowOf(directory, entry) };
    },

    'servers.stop': async (payload: unknown) => {
      const { directory, name } = parsed(namedSchema, payload);
      const entry = (await this.#entries(directory)).find(listed => listed.name === name);
      const running = this.#running.get(keyOf(directory, name));
      if (running) await stop(running);
      return { server: entry ? this.#rowOf(directory, entry) : null };
    },

    'servers.log.read': (payload: unknown) => {
      const { directory, name, lines } = parsed(logSchema, payload);
      return { text: this.#running.get(keyOf(directory, name))?.output.tail(lines) ?? '' };
    },
  };

  async [Symbol.asyncDispose](): Promise<void> {
    await Promise.all([...this.#running.values()].map(stop));
  }

  async #entries(directory: string): Promise<readonly LaunchEntry[]> {
    const file = join(this.#places.pathAt(directory), LAUNCH_CONFIG_PATH);
    const text = await readFile(file, 'utf8').catch(() => null);
    if (text === null) return [];
    const { ok, ...launch } = parseLaunchConfig(JSON.parse(text));
    if (!('config' in launch)) throw new Refusal(409, 'launch-file-invalid');
    return launch.config.servers;
  }

  async #start(directory: string, entry: LaunchEntry): Promise<void> {
    const { name, command, args, cwd, env, port } = entry;
    const folders = { [DIRECT_PROJECTS_DIRECTORY]: this.#places.folder };
    const program = startInBox(
      { home: this.#home, folders },
      [
        ...['--ro-bind', dirname(process.execPath), GUEST_PROGRAMS],
        ...['--chdir', posix.join(directory, cwd ?? '.'), '--', command, ...args],
      ],
      { ...env, PATH: `${GUEST_PATH}:${GUEST_PROGRAMS}`, HOME: GUEST_HOME },
    );
    const { child } = program;
    const running: Running = {
      program,
      output: new RingLog(),
      startedAt: Date.now(),
      status: 'starting',
      exitCode: null,
      endedAt: null,
    };
    this.#running.set(keyOf(directory, name), running);
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', text => running.output.append(text));
    }
    child.on('error', error => running.output.append(error.message));
    child.on('close', code => {
      running.exitCode = code;
      running.endedAt = Date.now();
      if (running.status === 'ready') running.status = 'exited';
      if (running.status === 'starting') running.status = 'failed';
    });
    const end = Date.now() + SERVER_READY_TIMEOUT_MS;
    while (running.status === 'starting' && Date.now() < end) {
      if (await answersAt(port)) running.status = 'ready';
      else await wait(LOOK_AGAIN_MS);
    }
  }

  #rowOf(directory: string, entry: LaunchEntry) {
    const { name, port } = entry;
    const running = this.#running.get(keyOf(directory, name));
    const { status = 'stopped', exitCode = null, startedAt, endedAt } = running ?? {};
    return {
      name,
      port,
      status,
      exitCode,
      command: commandLine(entry),
      url: status === 'ready' ? `http://localhost:${port}` : null,
      ...(startedAt !== undefined && { startedAt, endedAt }),
    };
  }
}

async function stop(running: Running): Promise<void> {
  const { program, status } = running;
  if (status !== 'starting' && status !== 'ready') return;
  running.status = 'stopped';
  await program.end();
}

function answersAt(port: number): Promise<boolean> {
  const { promise, resolve } = Promise.withResolvers<boolean>();
  const socket = connect(port, 'localhost');
  socket.on('connect', () => resolve(true));
  socket.on('error', () => resolve(false));
  return promise.finally(() => socket.destroy());
}

function keyOf(directory: string, name: string): string {
  return `${directory}\0${name}`;
}
