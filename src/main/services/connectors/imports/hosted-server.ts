/** Turns another application's definition into one that this application runs or reaches itself. */
import type {
  HostedAddress,
  HostedCommand,
} from '../../../../domain/connectors/connector-imports.ts';
import { ownValue } from '../../../../shared/unknown-values.ts';
import type { Variables } from './import-home.ts';
import type { ImportedServer } from './imported-server.ts';

const TEXT_MAX = 32 * 1024;
const LIST_MAX = 256;
const HEADER_NAME = /^[A-Za-z\d`!#$%&'*+\-.^_|~]{1,256}$/;
const VARIABLE_NAME = /^[A-Za-z_][\w.()-]{0,255}$/;

/** Why a definition can't be used: a variable isn't set, or anything else. */
export class ImportProblem extends Error {
  readonly problem: 'env' | 'invalid';

  constructor(problem: 'env' | 'invalid') {
    super(problem);
    this.problem = problem;
  }
}

/** The variables of this application, and how the source's own texts refer to them. */
export interface ImportValues {
  readonly env: Variables;
  /** Null when a variable is missing. */
  readonly expand: (text: string) => string | null;
}

export function hostedHttp(server: ImportedServer, values: ImportValues): HostedAddress {
  const url = URL.parse(expanded(server.url ?? '', values));
  if (!url || !/^https?:$/.test(url.protocol)) throw new ImportProblem('invalid');
  const headers = new Map<string, readonly [string, string]>();
  const set = (name: string, value: string) => {
    if (!HEADER_NAME.test(name) || value.length > TEXT_MAX || /[\r\n\0]/.test(value)) {
      throw new ImportProblem('invalid');
    }
    headers.delete(name.toLowerCase());
    headers.set(name.toLowerCase(), [name, value]);
  };
  // What comes later wins over the same header before it.
  if (url.username || url.password) set('Authorization', basicAuthorization(url));
  url.username = '';
  url.password = '';
  for (const [name, value] of firstOf(server.headers)) set(name, known(values.expand(value)));
  for (const [name, variable] of firstOf(server.envHeaders)) {
    set(name, known(ownValue(values.env, variable)));
  }
  if (server.bearerEnv !== undefined) {
    set('Authorization', `Bearer ${known(ownValue(values.env, server.bearerEnv))}`);
  }
  return {
    transport: server.type?.toLowerCase() === 'sse' ? 'sse' : 'http',
    url: url.href,
    headers: Object.fromEntries(headers.values()),
  };
}

export function hostedCommand(server: ImportedServer, values: ImportValues): HostedCommand {
  const { args = [], envVars = [] } = server;
  const ownVariables = Object.entries(server.env ?? {});
  const command = expanded(server.command ?? '', values).trim();
  const isTooLong = args.length > LIST_MAX || ownVariables.length + envVars.length > LIST_MAX;
  if (command === '' || isTooLong) throw new ImportProblem('invalid');
  const env = new Map<string, string>();
  for (const name of envVars) {
    const value = ownValue(values.env, variableName(name));
    if (value !== undefined) env.set(name, bounded(value));
  }
  for (const [name, value] of ownVariables) env.set(variableName(name), expanded(value, values));
  const cwd = bounded(server.cwd?.trim() ?? '');
  return {
    transport: 'stdio',
    command,
    args: args.map(argument => expanded(argument, values)),
    env: Object.fromEntries(env),
    ...(cwd !== '' && { cwd }),
  };
}

/** As the header of a request writes user and password. */
function basicAuthorization({ username, password }: URL): string {
  try {
    return `Basic ${btoa(`${decodeURIComponent(username)}:${decodeURIComponent(password)}`)}`;
  } catch {
    throw new ImportProblem('invalid');
  }
}

function firstOf(table: Readonly<Record<string, string>> = {}) {
  return Object.entries(table).slice(0, LIST_MAX);
}

function expanded(text: string, { expand }: ImportValues): string {
  return known(expand(bounded(text)));
}

function known(value: string | null | undefined): string {
  if (value === null || value === undefined) throw new ImportProblem('env');
  return value;
}

function bounded(text: string): string {
  if (text.length > TEXT_MAX || text.includes('\0')) throw new ImportProblem('invalid');
  return text;
}

function variableName(name: string): string {
  if (!VARIABLE_NAME.test(name)) throw new ImportProblem('invalid');
  return name;
}
