/** The definitions of tool servers in the settings of other agent applications, as they stand there. */
import { isRecord } from '../../../../shared/unknown-values.ts';

const SERVERS_MAX = 256;
const PROJECT_LABEL_MAX = 80;

type Texts = Readonly<Record<string, string>>;

export interface ImportedServer {
  readonly name: string;
  readonly type?: string | undefined;
  readonly command?: string | undefined;
  readonly args?: readonly string[] | undefined;
  readonly env?: Texts | undefined;
  /** Variables that are passed on as they are set. */
  readonly envVars?: readonly string[] | undefined;
  readonly cwd?: string | undefined;
  readonly url?: string | undefined;
  readonly headers?: Texts | undefined;
  /** Headers whose values are in the named variables. */
  readonly envHeaders?: Texts | undefined;
  /** The variable that holds the bearer token. */
  readonly bearerEnv?: string | undefined;
  /** The last folder name of the project that defines it. */
  readonly project?: string | undefined;
}

export function claudeMcpServers(config: unknown): readonly ImportedServer[] {
  if (!isRecord(config)) return [];
  const projects = Object.entries(isRecord(config.projects) ? config.projects : {});
  const inProjects = projects.flatMap(([folder, project]) =>
    isRecord(project) ? definitionsIn(project.mcpServers, projectLabel(folder)) : [],
  );
  return distinct([...definitionsIn(config.mcpServers), ...inProjects]);
}

export function codexMcpServers(config: unknown): readonly ImportedServer[] {
  const servers = isRecord(config) ? definedIn(config.mcp_servers) : [];
  return distinct(
    servers.map(([name, definition]) => ({
      ...commonFields(name, definition),
      envVars: texts(definition.env_vars),
      cwd: text(definition.cwd),
      headers: textTable(definition.http_headers),
      envHeaders: textTable(definition.env_http_headers),
      bearerEnv: text(definition.bearer_token_env_var),
    })),
  );
}

function definitionsIn(block: unknown, project?: string): readonly ImportedServer[] {
  return definedIn(block).map(([name, definition]) => ({
    ...commonFields(name, definition),
    headers: textTable(definition.headers),
    project,
  }));
}

/** Without those that are switched off. */
function definedIn(block: unknown): readonly [string, Readonly<Record<string, unknown>>][] {
  return Object.entries(isRecord(block) ? block : {}).flatMap(([name, definition]) =>
    isRecord(definition) && definition.enabled !== false ? [[name, definition]] : [],
  );
}

function commonFields(name: string, definition: Readonly<Record<string, unknown>>): ImportedServer {
  return {
    name,
    type: text(definition.type),
    command: text(definition.command),
    args: texts(definition.args),
    env: textTable(definition.env),
    url: text(definition.url) ?? text(definition.serverUrl),
  };
}

function projectLabel(folder: string): string | undefined {
  const name = folder.split(/[/\\]+/).findLast(piece => piece !== '');
  return name?.trim().slice(0, PROJECT_LABEL_MAX) || undefined;
}

/** The first of equal definitions stays: one for all projects comes before those of a project. */
function distinct(servers: readonly ImportedServer[]): readonly ImportedServer[] {
  const kept = new Map<string, ImportedServer>();
  for (const server of servers) {
    const identity = identityOf(server);
    if (!kept.has(identity)) kept.set(identity, server);
  }
  return [...kept.values()].slice(0, SERVERS_MAX);
}

function identityOf({ project: _, env, headers, envHeaders, ...server }: ImportedServer): string {
  const fields = Object.entries(server).sort(byName);
  return JSON.stringify([
    fields.filter(([, value]) => value !== undefined),
    ...[env, headers, envHeaders].map(table => Object.entries(table ?? {}).sort(byName)),
  ]);
}

function byName([a]: readonly [string, unknown], [b]: readonly [string, unknown]): number {
  return a < b ? -1 : 1;
}

function text(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

function texts(value: unknown): readonly string[] | undefined {
  return Array.isArray(value) ? value.filter(entry => typeof entry === 'string') : undefined;
}

function textTable(value: unknown): Texts | undefined {
  if (!isRecord(value)) return undefined;
  return Object.fromEntries(
    Object.entries(value).filter(
      (entry): entry is [string, string] => typeof entry[1] === 'string',
    ),
  );
}
