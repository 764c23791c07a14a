/** Programs that believe they run in a terminal. The package that makes one loads with the first. */
import { endWithUs } from './end-with-us.ts';
import { endProcessTree } from './process-tree.ts';

interface PseudoTerminalOptions {
  /** What the program is told of the terminal's kind. */
  readonly name: string;
  readonly cols: number;
  readonly rows: number;
  readonly cwd?: string | undefined;
  readonly env: Readonly<Record<string, string | undefined>>;
}

export interface PseudoTerminal {
  onData(listener: (data: string) => void): unknown;
  onExit(listener: (end: { readonly exitCode: number }) => void): unknown;
  write(data: string): void;
  resize(cols: number, rows: number): void;
  /** Settles when the program has ended with all that it started, also what ignores a hang-up. */
  kill(): Promise<void>;
}

export type SpawnPseudoTerminal = (
  file: string,
  args: readonly string[],
  options: PseudoTerminalOptions,
) => Promise<PseudoTerminal>;

export const spawnPseudoTerminal: SpawnPseudoTerminal = async (file, args, { cwd, ...options }) => {
  const { spawn } = await import('@lydell/node-pty');
  const pty = spawn(file, [...args], { ...options, ...(cwd !== undefined && { cwd }) });
  const letGo = endWithUs(pty.pid);
  let hasEnded = false;
  pty.onExit(() => {
    hasEnded = true;
    letGo();
  });
  return {
    onData: listener => pty.onData(listener),
    onExit: listener => pty.onExit(listener),
    write: data => pty.write(data),
    resize: (cols, rows) => pty.resize(cols, rows),
    async kill() {
      // Its number may belong to somebody else by now.
      if (!hasEnded) await endProcessTree(pty.pid, 'SIGHUP');
    },
  };
};
