/** How the arguments of a preview server reach it through cmd.exe, which reads them in its own way. */
import { win32 } from 'node:path';

const OPERATORS = /[&|<>^()]/;

/** Neither can be passed through: cmd.exe also puts in variables between quotes. */
function assertWindowsCommandPart(part: string): void {
  if (part.includes('"')) throw new Error('server-args-quotes-windows');
  if (part.includes('%')) throw new Error('server-args-percent-windows');
}

/** What stands after "/c", between one more pair of quotes. */
export function windowsCommandLine(command: readonly string[]): string {
  return command
    .map(part => {
      assertWindowsCommandPart(part);
      return part === '' || /\s/.test(part) || OPERATORS.test(part) ? `"${part}"` : part;
    })
    .join(' ');
}

/** For the program that starts the process sandbox, which sets quotes itself, but only for blanks. */
export function lowIntegrityCommandArgs(command: readonly string[]): readonly string[] {
  command.forEach((part, at) => {
    assertWindowsCommandPart(part);
    const isQuoted = part === '' || /[ \t]/.test(part);
    if (at === 0 && isQuoted) throw new Error('process-sandbox-command-spaces');
    if (!isQuoted && OPERATORS.test(part)) throw new Error('process-sandbox-args-operators');
  });
  return command;
}

export function windowsSystemDir(env: NodeJS.ProcessEnv = process.env): string {
  return env.SystemRoot || env.windir || env.WINDIR || 'C:\\Windows';
}

export function windowsSystem32(file: string, env: NodeJS.ProcessEnv = process.env): string {
  return win32.join(windowsSystemDir(env), 'System32', file);
}
