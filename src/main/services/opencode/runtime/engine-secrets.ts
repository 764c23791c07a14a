/**
 * The engine gets its secrets as environment variables, and hands its environment on to whatever it
 * starts. With them a command could answer the engine's questions to the user, so they are kept from
 * the agent's commands, and from the tool servers, language servers and formatters that we configure.
 */
import { userInfo } from 'node:os';
import { basename, join } from 'node:path';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { EngineConfig } from '../config/engine-config.ts';
import { CONFIG_VARIABLES } from './config-environment.ts';
import { RuntimeError } from './runtime-error.ts';

const SECRETS = ['OPENCODE_SERVER_PASSWORD', 'TARN_ROUTER_KEY', ...CONFIG_VARIABLES];
const BLANKED = Object.fromEntries(SECRETS.map(name => [name, '']));

/** Part of the application, so that no task may write to them. */
const GUARDED_SHELLS = join(import.meta.dirname, 'guarded-shells');
/** The other shells speak languages of their own, in which agents make mistakes. */
const SHELL_KINDS = ['bash', 'zsh', 'dash', 'ksh', 'sh'];

/**
 * The variables that give the engine a shell which forgets the secrets and then runs the user's own.
 * The engine has no use for it on Windows.
 */
export function guardedShell(
  driver: SandboxDriver,
  userShell = process.env.SHELL || userInfo().shell || '/bin/bash',
): Readonly<Record<string, string>> {
  if (process.platform === 'win32' && driver.capabilities.id !== 'wsl') return {};
  const kind = SHELL_KINDS.find(name => name === basename(userShell)) ?? 'bash';
  const path = join(GUARDED_SHELLS, kind);
  const shell = driver.capabilities.isolatedFilesystem ? driver.guestPath(path) : path;
  // Without it the engine would take another shell, and tell its secrets to every command.
  if (shell === null) throw new RuntimeError(`agent-shell-missing: ${path}`);
  return {
    SHELL: shell,
    TARN_VERDAL_SHELL: userShell,
    TARN_VERDAL_ENGINE_SECRETS: SECRETS.join(' '),
  };
}

/** The same configuration, but the programs that it names find the secrets blank. */
export function withoutSecrets(config: EngineConfig): object {
  const { lsp, formatter } = config;
  return {
    ...config,
    mcp: toolServersWithoutSecrets(config.mcp),
    lsp: typeof lsp === 'boolean' ? lsp : mapValues(lsp, languageServerWithoutSecrets),
    formatter:
      typeof formatter === 'boolean'
        ? formatter
        : mapValues(formatter, program => ({ ...program, environment: BLANKED })),
  };
}

/** Also for those that a running engine gets later. */
export function toolServersWithoutSecrets(servers: EngineConfig['mcp']): EngineConfig['mcp'] {
  return mapValues(servers, server =>
    server.type === 'local'
      ? { ...server, environment: { ...BLANKED, ...server.environment } }
      : server,
  );
}

function languageServerWithoutSecrets(server: object): object {
  return 'command' in server ? { ...server, env: BLANKED } : server;
}

function mapValues<Value, Result>(
  record: Readonly<Record<string, Value>>,
  change: (value: Value) => Result,
): Readonly<Record<string, Result>> {
  return Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value)]));
}
