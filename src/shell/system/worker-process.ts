/** Runs one of our own modules in a process of its own, so that neither its work nor its end stops us. */
import { fork } from 'node:child_process';
import { endWithUs } from './end-with-us.ts';

export interface WorkerProcess {
  /** Messages keep their order, and bytes stay bytes. One to a process that has ended goes nowhere. */
  send(message: unknown): void;
  onMessage(listener: (message: unknown) => void): void;
  /** Null where there is no exit code: it was killed, or never began. */
  onExit(listener: (code: number | null) => void): void;
  /** What it writes to its standard error. */
  onStderr(listener: (text: string) => void): void;
  kill(): void;
}

export type ForkWorker = (
  modulePath: string,
  args: readonly string[],
  env: Readonly<Record<string, string>>,
) => WorkerProcess;

export const forkWorker: ForkWorker = (modulePath, args, env) => {
  const child = fork(modulePath, args, {
    env: { ...process.env, ...env },
    execArgv: [],
    serialization: 'advanced',
    stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
  });
  child.stderr?.setEncoding('utf8');
  child.once('exit', endWithUs(child.pid));
  return {
    send(message) {
      // Its end is told by its exit.
      if (child.connected) child.send(message as object, () => {});
    },
    onMessage: listener => void child.on('message', listener),
    onExit(listener) {
      let isTold = false;
      const tell = (code: number | null) => {
        if (!isTold) listener(code);
        isTold = true;
      };
      child.on('error', () => {
        if (child.pid === undefined) tell(null);
      });
      child.on('exit', tell);
    },
    onStderr: listener => void child.stderr?.on('data', listener),
    // It may be deep in work that hears no milder signal.
    kill: () => void child.kill('SIGKILL'),
  };
};
