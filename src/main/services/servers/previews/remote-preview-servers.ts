/** The servers with which agents on a server show their work there. */
import { z } from 'zod';
import { portErrorCode, VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  isServerLive,
  type PreviewServer,
  SERVER_NAME,
} from '../../../../domain/preview-servers/preview-server.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';
import type { ControlOperation } from '../control/control-operations.ts';
import { type ServerTarget, serverTargetSchema } from './server-target.ts';

const SERVERS_MAX = 16;
const LOG_MAX = 4 * 1024 ** 2;
const NO_SERVERS = 'remote-server-features-unavailable';

/** How a server answers that has no such thing. */
const UNSUPPORTED: readonly (string | undefined)[] = [
  'unknown-control-operation',
  NO_SERVERS,
  'remote-control-operation-invalid',
];

const time = z.int().min(0);
const serverSchema = z.strictObject({
  name: z.string().regex(SERVER_NAME),
  status: z.enum(['starting', 'ready', 'exited', 'failed', 'stopped']),
  port: z.int().min(1).max(65_535),
  url: z
    .string()
    .max(4096)
    .regex(/^https?:\/\//i)
    .nullable(),
  command: z.string().max(4096),
  exitCode: z.int().nullable(),
  startedAt: time.optional(),
  endedAt: time.nullish(),
  error: z.string().max(500).nullish(),
});
const refusedSchema = z.strictObject({ refused: z.string().max(2000) });
const listSchema = z.strictObject({ servers: z.array(serverSchema).max(SERVERS_MAX) });
const startedSchema = z.strictObject({ server: serverSchema });
const stoppedSchema = z.strictObject({ server: serverSchema.nullable() });
const logSchema = z.strictObject({ text: z.string().max(LOG_MAX) });

type ServersOperation = Extract<ControlOperation, `servers.${string}`>;

export class RemotePreviewServers {
  readonly #connections: Pick<RemoteConnections, 'directControl'>;

  constructor(connections: Pick<RemoteConnections, 'directControl'>) {
    this.#connections = connections;
  }

  /** Empty for a server that is too old to have any. */
  async list(chatId: string, target: ServerTarget): Promise<readonly PreviewServer[]> {
    try {
      return await this.#list(chatId, target);
    } catch (error) {
      if (UNSUPPORTED.includes(portErrorCode(error))) return [];
      throw error;
    }
  }

  /** With the command that the server itself names: none comes from here. */
  async start(chatId: string, target: ServerTarget, name: string): Promise<PreviewServer> {
    const listed = await supported(this.#list(chatId, target));
    const command = listed.find(server => server.name === name)?.command;
    if (!command) throw new VerdalError('remote-servers-command-required');
    const answer = await this.#ask(target, 'servers.start', { name, command });
    return rowOf(chatId, startedSchema.parse(answer).server);
  }

  /** Null when the server has none of that name. */
  async stop(chatId: string, target: ServerTarget, name: string): Promise<PreviewServer | null> {
    const answer = await supported(this.#ask(target, 'servers.stop', { name }));
    const { server } = stoppedSchema.parse(answer);
    return server && rowOf(chatId, server);
  }

  async stopAll(chatId: string, target: ServerTarget): Promise<void> {
    for (const server of await this.list(chatId, target)) {
      if (isServerLive(server)) await this.stop(chatId, target, server.name);
    }
  }

  async logs(target: ServerTarget, name: string, lines?: number): Promise<string> {
    const wanted = { name, ...(lines !== undefined && { lines }) };
    const answer = await supported(this.#ask(target, 'servers.log.read', wanted));
    return logSchema.parse(answer).text;
  }

  async #list(chatId: string, target: ServerTarget): Promise<readonly PreviewServer[]> {
    const { servers } = listSchema.parse(await this.#ask(target, 'servers.list'));
    return servers.map(server => rowOf(chatId, server));
  }

  async #ask(target: ServerTarget, operation: ServersOperation, wanted: object = {}) {
    const { connectionId, directory } = serverTargetSchema.parse(target);
    const payload = { directory, ...wanted };
    const answer = await this.#connections.directControl(
      connectionId,
      directory,
      operation,
      payload,
    );
    const { data: refusal } = refusedSchema.safeParse(answer);
    if (refusal) throw new Error(refusal.refused);
    return answer;
  }
}

async function supported<Answer>(answer: Promise<Answer>): Promise<Answer> {
  try {
    return await answer;
  } catch (error) {
    throw UNSUPPORTED.includes(portErrorCode(error)) ? new VerdalError(NO_SERVERS) : error;
  }
}

function rowOf(chatId: string, told: z.infer<typeof serverSchema>): PreviewServer {
  const startedAt = told.startedAt ?? Date.now();
  return {
    ...told,
    chatId,
    startedAt,
    endedAt: isServerLive(told) ? null : (told.endedAt ?? startedAt),
    error: told.error ?? null,
  };
}
