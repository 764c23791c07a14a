/** The environment variables of what runs in a sandbox. */
import type { ProxyRoute } from './sandbox-driver.ts';

export type Environment = Record<string, string>;

/** What stands in this variable is looked through before the rest of the path. */
export const PATH_PREPEND_ENV = 'TARN_PATH_PREPEND';

/** Changes the environment that it is given, and gives it back. */
export function applyPathPrepend(env: Environment, delimiter: string): Environment {
  const first = env[PATH_PREPEND_ENV];
  delete env[PATH_PREPEND_ENV];
  if (!first) return env;
  const name = env.PATH === undefined && env.Path !== undefined ? 'Path' : 'PATH';
  const rest = env[name];
  env[name] = rest ? `${first}${delimiter}${rest}` : first;
  return env;
}

/** Drops names in small letters, and values that no environment can hold or that span lines. */
export function cleanEnv(env: Readonly<Environment> = {}): Environment {
  const isClean = ([name, value]: [string, string]) =>
    /^[A-Z_][A-Z0-9_]*$/.test(name) && !/[\0\r\n]/.test(value);
  return Object.fromEntries(Object.entries(env).filter(isClean));
}

export interface ProxyEnvOptions {
  /** When the guest finds the proxy at another port than its own. */
  readonly port?: number;
  /** The hosts that are reached without the proxy. */
  readonly direct?: readonly string[];
}

export function proxyEnv(
  proxy: ProxyRoute | undefined,
  host: string,
  { port, direct = ['localhost', '127.0.0.1'] }: ProxyEnvOptions = {},
): Environment {
  if (!proxy) return {};
  const url = `http://tarn:${encodeURIComponent(proxy.token)}@${host}:${port ?? proxy.port}`;
  const without = direct.join(',');
  return {
    HTTP_PROXY: url,
    HTTPS_PROXY: url,
    http_proxy: url,
    https_proxy: url,
    NO_PROXY: without,
    no_proxy: without,
  };
}
