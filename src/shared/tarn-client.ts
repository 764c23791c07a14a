/** The header by which our services know which product, version and system a request comes from. */
import manifest from '../../package.json' with { type: 'json' };

export const TARN_CLIENT_HEADER = 'X-Tarn-Client';
const TARN_CLIENT_MAX_BYTES = 128;
/** Sent where the real version can't be. */
const UNKNOWN_CLIENT_VERSION = '0.0.0-dev';

export const PRODUCTS = [
  'tarn-verdal',
  'tarn-verdal-web',
  'tarn-server',
  'tarn-cloud',
  'tarn-cloud-host',
] as const;
const PLATFORMS = ['win32', 'darwin', 'linux'] as const;
const ARCHES = ['x64', 'arm64', 'ia32', 'arm'] as const;

const VERSION_MAX = 32;
const HEADER = /^([a-z-]+)\/[A-Za-z0-9.+-]{1,32}(?: \(([a-z0-9]+); ([a-z0-9]+)\))?$/;

let current = headerOfThisComputer(manifest.version);

/** The value for this process: ask for it with every request. */
export function tarnClient(): string {
  return current;
}

/** A core without local execution serves a browser: the computer it runs on is not the user's. */
export function configureTarnClient(platform: {
  readonly localExecution: boolean;
  readonly version: string;
}): void {
  const version = platform.version || manifest.version;
  current = platform.localExecution
    ? headerOfThisComputer(version)
    : tarnClientHeader('tarn-verdal-web', version);
}

export function tarnClientHeader(
  product: (typeof PRODUCTS)[number],
  version: string,
  platform?: string,
  arch?: string,
): string {
  const client = `${product}/${clientVersion(version)}`;
  const known = isOneOf(PLATFORMS, platform) && isOneOf(ARCHES, arch);
  return known ? `${client} (${platform}; ${arch})` : client;
}

/** The version as the header can carry it. */
export function clientVersion(version: string): string {
  const plain = version
    .trim()
    .replace(/^v(?=\d)/, '')
    .replace(/[^A-Za-z0-9.+-]/gu, '-')
    .slice(0, VERSION_MAX);
  return /[A-Za-z0-9]/.test(plain) ? plain : UNKNOWN_CLIENT_VERSION;
}

/** For values that others send: only a known product's header is passed on. */
export function isTarnClientHeader(value: unknown): value is string {
  // The form allows ASCII only, so that characters are bytes.
  if (typeof value !== 'string' || value.length > TARN_CLIENT_MAX_BYTES) return false;
  const [match, product, platform, arch] = HEADER.exec(value) ?? [];
  if (match === undefined || !isOneOf(PRODUCTS, product)) return false;
  return platform === undefined || (isOneOf(PLATFORMS, platform) && isOneOf(ARCHES, arch));
}

function headerOfThisComputer(version: string): string {
  // Pages have no process.
  const { platform, arch }: Partial<NodeJS.Process> = globalThis.process ?? {};
  return tarnClientHeader('tarn-verdal', version, platform, arch);
}

function isOneOf(values: readonly string[], value: string | undefined): boolean {
  return value !== undefined && values.includes(value);
}
