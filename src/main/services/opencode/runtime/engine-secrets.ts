/**
 * The engine gets its secrets as environment variables, and hands its environment on to whatever it
 * starts. With them a command could answer the engine's questions to the user, so they are kept from
 * the agent's commands, and from the tool servers, language servers and formatters that we configure.
 */
import { mapValues } from '../../../../shared/map-values.ts';
import type { EngineConfig } from '../config/engine-config.ts';
import { CONFIG_VARIABLES } from './config-environment.ts';

/** Where the guarded shell asks for leave. */
export const COMMAND_GATE = 'TARN_VERDAL_COMMAND_GATE';
export const SECRETS = [
  'OPENCODE_SERVER_PASSWORD',
  'TARN_ROUTER_KEY',
  COMMAND_GATE,
  ...CONFIG_VARIABLES,
];
const BLANKED = Object.fromEntries(SECRETS.map(name => [name, '']));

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
