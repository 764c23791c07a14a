/** The servers that a task starts to show its work in the Browser panel. */

/** In the task's folder: names the servers that it can start. */
export const LAUNCH_CONFIG_PATH = '.tarn/launch.json';
export const LAUNCH_CONFIG_EXAMPLE =
  '{ "version": 1, "servers": [{ "name": "web", "command": "npm", "args": ["run", "dev"], "port": 5173 }] }';

/** The most lines of a server's output that are read at once. */
export const MAX_LOG_LINES = 2000;

/** A server of one chat, also after its end. */
export interface PreviewServer {
  readonly chatId: string;
  readonly name: string;
  readonly status: 'starting' | 'ready' | 'exited' | 'failed' | 'stopped';
  readonly port: number;
  readonly url: string;
  /** The command line. */
  readonly command: string;
  readonly exitCode: number | null;
  readonly startedAt: number;
  readonly endedAt: number | null;
  /** The code of what it failed with. */
  readonly error: string | null;
}
