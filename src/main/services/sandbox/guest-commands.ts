/** How the sandboxes of Linux and macOS change the commands that they are given. */

/** What the server publishes is up to the sandbox: inside, it listens for its own computer only. */
export function bindCommandToLoopback(command: readonly string[]): readonly string[] {
  const value = command.indexOf('--hostname') + 1;
  return value > 0 && value < command.length ? command.with(value, '127.0.0.1') : command;
}

/** A bare name is looked up where the sandbox has its programs, not where we have ours. */
export function linuxPreviewCommand(command: readonly string[]): readonly string[] {
  const [program] = command;
  if (!program) throw new Error('empty command');
  return program.includes('/')
    ? command
    : ['/bin/sh', '-c', 'exec "$@"', 'tarn-server', ...command];
}

/** Whether a shell can have a variable of this name. */
export function isGuestEnvironmentName(name: string): boolean {
  return /^[A-Za-z_][A-Za-z0-9_]*$/.test(name);
}
