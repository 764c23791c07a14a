/** The servers that a task starts to show its work in the Browser panel. */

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
