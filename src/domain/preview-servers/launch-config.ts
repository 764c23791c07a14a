/**
 * The file in which a task's folder names the servers that may run for it. Its agent writes it, and
 * its user approves what it says: so whatever isn't understood is refused, never passed over.
 */
import { shellQuoted } from '../../shared/plain-text.ts';
import { isIntegerWithin, isRecord } from '../../shared/unknown-values.ts';
import { GUEST_SERVICE_PORTS } from '../sandbox/guest-service-ports.ts';
import { SERVER_NAME } from './preview-server.ts';

/** In the task's folder. */
export const LAUNCH_CONFIG_PATH = '.tarn/launch.json';
export const LAUNCH_CONFIG_EXAMPLE =
  '{ "version": 1, "servers": [{ "name": "web", "command": "npm", "args": ["run", "dev"], "port": 5173 }] }';

export const MAX_LAUNCH_CONFIG_BYTES = 65_536;
const MAX_LAUNCH_ENTRIES = 16;
export const MIN_SERVER_PORT = 1024;
export const MAX_SERVER_PORT = 65_535;
const MAX_EXTRA_PORTS = 4;
const MAX_ARGS = 64;
const MAX_VARIABLES = 32;
const MAX_COMMAND_CHARS = 256;
const MAX_VALUE_CHARS = 4096;
const MAX_CWD_CHARS = 1024;
const MAX_READY_PATH_CHARS = 512;

/** Those of the environment's own services, and the engine's. */
const RESERVED_GUEST_PORTS: readonly number[] = [...Object.values(GUEST_SERVICE_PORTS), 4096];

const ENV_NAME = /^[A-Za-z_][A-Za-z0-9_]{0,127}$/;
/** They change what runs, or around what: the user approves a command, and that one has to start. */
const RESERVED_ENV =
  /^(?:(?:PATH|PATHEXT|COMSPEC|HOME|USERPROFILE|SHELL|USER|LOGNAME|IFS|ENV|BASH_ENV|PS4|PROMPT_COMMAND|GCONV_PATH|JAVA_TOOL_OPTIONS|_JAVA_OPTIONS|JDK_JAVA_OPTIONS|CURL_CA_BUNDLE|REQUESTS_CA_BUNDLE|HTTP_PROXY|HTTPS_PROXY|ALL_PROXY|NO_PROXY|FTP_PROXY)$|(?:BASH_FUNC_|LD_|DYLD_|NPM_CONFIG_|YARN_|PNPM_|BUN_|DENO_|PYTHON|PERL|RUBY|GEM_|BUNDLE_|GIT_|SSL_CERT_|TARN_)|NODE_(?!ENV$))/i;

export interface LaunchEntry {
  readonly name: string;
  readonly command: string;
  readonly args: readonly string[];
  readonly port: number;
  readonly extraPorts: readonly number[];
  /** Relative to the task's folder; null is that folder. */
  readonly cwd: string | null;
  readonly env: Readonly<Record<string, string>>;
  /** The server counts as ready when it answers here. */
  readonly readyPath: string;
}

export interface LaunchConfig {
  readonly version: 1;
  readonly servers: readonly LaunchEntry[];
}

export type LaunchIssueCode =
  | 'config-object'
  | 'version'
  | 'servers-array'
  | 'entries-limit'
  | 'entry-object'
  | 'unknown-field'
  | 'name'
  | 'command'
  | 'args'
  | 'port'
  | 'extra-ports'
  | 'duplicate-ports'
  | 'reserved-port'
  | 'cwd'
  | 'env'
  | 'env-name'
  | 'reserved-env'
  | 'env-value'
  | 'ready-path'
  | 'duplicate-name'
  | 'port-in-use';

export interface LaunchIssue {
  readonly code: LaunchIssueCode;
  /** Where it is: "servers[0].port". */
  readonly field: string;
  readonly value?: string | number;
}

export type ParsedLaunchConfig =
  | { readonly ok: true; readonly config: LaunchConfig }
  | { readonly ok: false; readonly error: LaunchIssue };

/** Tells the first problem only. */
export function parseLaunchConfig(raw: unknown): ParsedLaunchConfig {
  if (!isRecord(raw)) return refused('config-object', '');
  if (raw.version !== 1) return refused('version', 'version');
  if (!Array.isArray(raw.servers)) return refused('servers-array', 'servers');
  if (raw.servers.length > MAX_LAUNCH_ENTRIES) {
    return refused('entries-limit', 'servers', MAX_LAUNCH_ENTRIES);
  }
  const servers: LaunchEntry[] = [];
  for (const [index, value] of raw.servers.entries()) {
    const entry = entryOf(value, index);
    if ('code' in entry) return { ok: false, error: entry };
    const at = `servers[${index}]`;
    if (servers.some(({ name }) => name === entry.name)) {
      return refused('duplicate-name', `${at}.name`, entry.name);
    }
    const taken = servers.flatMap(portsOf);
    if (portsOf(entry).some(port => taken.includes(port)))
      return refused('port-in-use', `${at}.port`);
    servers.push(entry);
  }
  return { ok: true, config: { version: 1, servers } };
}

/** One server, with the defaults filled in. */
function entryOf(raw: unknown, index: number): LaunchEntry | LaunchIssue {
  const at = `servers[${index}]`;
  if (!isRecord(raw)) return { code: 'entry-object', field: at };
  const entry = { ...DEFAULTS, ...raw };
  const unknown = Object.keys(raw).find(key => !Object.hasOwn(DEFAULTS, key));
  if (unknown !== undefined) return { code: 'unknown-field', field: at, value: unknown };
  const issue = (code: LaunchIssueCode, field: string, value?: string | number): LaunchIssue => ({
    code,
    field: `${at}.${field}`,
    ...(value !== undefined && { value }),
  });

  const { name, command, args, port, extraPorts, cwd, env, readyPath } = entry;
  if (!ENTRY_RULES.name(name)) return issue('name', 'name');
  if (!ENTRY_RULES.command(command)) return issue('command', 'command');
  if (!ENTRY_RULES.args(args)) return issue('args', 'args');
  if (!ENTRY_RULES.port(port)) return issue('port', 'port');
  if (!ENTRY_RULES.extraPorts(extraPorts)) return issue('extra-ports', 'extraPorts');
  const ports = [port, ...extraPorts];
  if (new Set(ports).size < ports.length) return issue('duplicate-ports', 'extraPorts');
  const reserved = ports.find(one => RESERVED_GUEST_PORTS.includes(one));
  if (reserved !== undefined) return issue('reserved-port', 'port', reserved);
  if (!ENTRY_RULES.cwd(cwd)) return issue('cwd', 'cwd');
  if (!isRecord(env) || Object.keys(env).length > MAX_VARIABLES) return issue('env', 'env');
  const variables: [string, string][] = [];
  for (const [variable, value] of Object.entries(env)) {
    if (!ENV_NAME.test(variable)) return issue('env-name', 'env', variable);
    if (RESERVED_ENV.test(variable)) return issue('reserved-env', 'env', variable);
    if (!isLine(value, MAX_VALUE_CHARS)) return issue('env-value', `env.${variable}`);
    variables.push([variable, value]);
  }
  if (!ENTRY_RULES.readyPath(readyPath)) return issue('ready-path', 'readyPath');
  return {
    name,
    command,
    args,
    port,
    extraPorts,
    cwd,
    env: Object.fromEntries(variables),
    readyPath,
  };
}

const DEFAULTS = {
  name: undefined,
  command: undefined,
  args: [],
  port: undefined,
  extraPorts: [],
  cwd: null,
  env: {},
  readyPath: '/',
} as const satisfies Record<keyof LaunchEntry, unknown>;

const ENTRY_RULES = {
  name: (value: unknown): value is string => typeof value === 'string' && SERVER_NAME.test(value),
  command: (value: unknown): value is string =>
    isLine(value, MAX_COMMAND_CHARS) && value.trim() !== '',
  args: (value: unknown): value is readonly string[] =>
    Array.isArray(value) &&
    value.length <= MAX_ARGS &&
    value.every(argument => isLine(argument, MAX_VALUE_CHARS)),
  port: isPort,
  extraPorts: (value: unknown): value is readonly number[] =>
    Array.isArray(value) && value.length <= MAX_EXTRA_PORTS && value.every(isPort),
  cwd: (value: unknown): value is string | null =>
    value === null || (typeof value === 'string' && isSafeRelativePath(value)),
  readyPath: (value: unknown): value is string =>
    typeof value === 'string' && isSafeReadyPath(value),
};

function refused(
  code: LaunchIssueCode,
  field: string,
  value?: string | number,
): ParsedLaunchConfig {
  return { ok: false, error: { code, field, ...(value !== undefined && { value }) } };
}

function portsOf({ port, extraPorts }: LaunchEntry): readonly number[] {
  return [port, ...extraPorts];
}

function isPort(value: unknown): value is number {
  return isIntegerWithin(value, MIN_SERVER_PORT, MAX_SERVER_PORT);
}

function hasControl(text: string): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
  return /[\u0000-\u001f\u007f]/.test(text);
}

function isLine(value: unknown, max: number): value is string {
  return typeof value === 'string' && value.length <= max && !hasControl(value);
}

/** Leads nowhere out of the folder to which it is added, on any system. */
export function isSafeRelativePath(path: string): boolean {
  return (
    path.length <= MAX_CWD_CHARS &&
    !hasControl(path) &&
    !path.includes('\\') &&
    !/^[A-Za-z]:/.test(path) &&
    path.split('/').every(segment => segment !== '' && segment !== '..')
  );
}

/** Stays on the server to whose address it is added. */
export function isSafeReadyPath(path: string): boolean {
  return (
    /^\/(?!\/)/.test(path) &&
    path.length <= MAX_READY_PATH_CHARS &&
    !hasControl(path) &&
    !/\\|%5c/i.test(path)
  );
}

/** Changes with everything that the user approves about a server. */
export function launchFingerprint(entry: LaunchEntry): string {
  const { command, args, cwd, env, port, extraPorts, readyPath } = entry;
  const variables = Object.entries(env).toSorted(([one], [other]) => (one < other ? -1 : 1));
  return JSON.stringify([command, args, cwd, variables, port, extraPorts, readyPath]);
}

/** As one would type it into a shell. */
export function commandLine({ command, args }: Pick<LaunchEntry, 'command' | 'args'>): string {
  return [command, ...args]
    .map(part => (/^[\w@%+=:,./-]+$/.test(part) ? part : shellQuoted(part)))
    .join(' ');
}
