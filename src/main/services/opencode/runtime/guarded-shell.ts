/** The shell that the engine runs the agent's commands in, on its way to the user's own. */
import { userInfo } from 'node:os';
import { basename, join } from 'node:path';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { CommandGate } from './engine-runtime.ts';
import { COMMAND_GATE, SECRETS } from './engine-secrets.ts';
import { RuntimeError } from './runtime-error.ts';

/** Part of the application, so that no task may write to them. */
export const GUARDED_SHELLS = join(import.meta.dirname, 'guarded-shells');
/** The other shells speak languages of their own, in which agents make mistakes. */
const SHELL_KINDS = ['bash', 'zsh', 'dash', 'ksh', 'sh'];

/**
 * The variables that give the engine a shell which asks the gate about each line, forgets the secrets
 * and then runs the user's own. The engine has no use for it on Windows.
 */
export function guardedShell(
  driver: SandboxDriver,
  gate: CommandGate | null = null,
  userShell = process.env.SHELL || userInfo().shell || '/bin/bash',
): Readonly<Record<string, string>> {
  if (process.platform === 'win32' && driver.capabilities.id !== 'wsl') return {};
  // A virtual machine has its own shell, whatever the user's computer has.
  const realShell = driver.capabilities.id === 'wsl' ? '/bin/bash' : userShell;
  const kind = SHELL_KINDS.find(name => name === basename(realShell)) ?? 'bash';
  const path = join(GUARDED_SHELLS, kind);
  const shell = driver.capabilities.isolatedFilesystem ? driver.guestPath(path) : path;
  // Without it the engine would take another shell, and tell its secrets to every command.
  if (shell === null) throw new RuntimeError(`agent-shell-missing: ${path}`);
  return {
    SHELL: shell,
    TARN_VERDAL_SHELL: realShell,
    TARN_VERDAL_ENGINE_SECRETS: SECRETS.join(' '),
    ...(gate && { [COMMAND_GATE]: gateAddress(gate) }),
  };
}

/** In words, as a shell takes it apart. */
function gateAddress({ url, token }: CommandGate): string {
  const { hostname, port } = new URL(url);
  return `${hostname.replace(/^\[|\]$/g, '')} ${port} ${token}`;
}
