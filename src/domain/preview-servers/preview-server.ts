/** The servers that a task starts to show its work in the Browser panel. */

export { SERVER_NAME } from '../../shared/ui-tools.ts';

/** Live ones, at once. */
export const MAX_SERVERS_PER_CHAT = 4;
export const SERVER_READY_TIMEOUT_MS = 60_000;
export const DEFAULT_LOG_LINES = 80;
/** The most lines of a server's output that are read at once. */
export const MAX_LOG_LINES = 2000;

/** A server of one chat, also after its end. */
export interface PreviewServer {
  readonly chatId: string;
  readonly name: string;
  readonly status: 'starting' | 'ready' | 'exited' | 'failed' | 'stopped';
  readonly port: number;
  /** Where this computer reaches it, while it is ready. */
  readonly url: string | null;
  /** The command line. */
  readonly command: string;
  readonly exitCode: number | null;
  readonly startedAt: number;
  readonly endedAt: number | null;
  /** The code of what it failed with. */
  readonly error: string | null;
}

export function isServerLive({ status }: Pick<PreviewServer, 'status'>): boolean {
  return status === 'starting' || status === 'ready';
}

/** One line for agents and the log. */
export function describeServer(server: PreviewServer): string {
  const { name, status, url, port, exitCode, error } = server;
  const line = `${name} · ${status} · ${url ?? `:${port}`}`;
  if (status === 'exited' && exitCode !== null) return `${line} (code ${exitCode})`;
  return error === null ? line : `${line} (${error})`;
}
