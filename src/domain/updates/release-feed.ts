/** The list of installers that goes with every release, and the one that fits a computer. */
import { isSafeTransport } from '../../shared/loopback.ts';
import { withoutTrailing } from '../../shared/plain-text.ts';
import { isIntegerWithin, isRecord } from '../../shared/unknown-values.ts';
import { DEFAULT_UPDATE_CHANNEL, UPDATE_CHANNELS, type UpdateChannel } from './update-state.ts';

export const MANIFEST_MAX_BYTES = 64 * 1024;
const FILES_MAX = 32;

const VERSION = String.raw`\d+\.\d+\.\d+(?:-[A-Za-z0-9.-]+)?`;
const RELEASE_VERSION = new RegExp(`^${VERSION}$`);
const INSTALLER = new RegExp(
  `^tarn-verdal-(?<version>${VERSION})-(?:${[
    String.raw`(?<mac>mac)-(?<macArch>arm64|x64)\.dmg`,
    String.raw`(?<win>win)-(?<winArch>arm64|x64)\.exe`,
    String.raw`(?<linux>linux)-(?<linuxArch>arm64|x64|amd64|x86_64)\.(?<package>deb|rpm)`,
  ].join('|')})$`,
);

export type ReleaseOs = 'mac' | 'win' | 'linux';
export type LinuxPackage = 'deb' | 'rpm';

export interface DesktopInstaller {
  readonly os: ReleaseOs;
  readonly arch: 'arm64' | 'x64';
  readonly ext: 'dmg' | 'exe' | LinuxPackage;
  readonly name: string;
  readonly url: string;
  /** In bytes. */
  readonly size: number | null;
}

export interface DesktopRelease {
  readonly version: string;
  readonly date: string | null;
  /** At least one, the preferred first within each system. */
  readonly installers: readonly DesktopInstaller[];
  /** The address of the SHA-256 sums of the release's files. */
  readonly checksums: string | null;
}

/** The preferred installers come first; other ones of a system don't exist. */
const ORDER = [
  'mac arm64 dmg',
  'mac x64 dmg',
  'win x64 exe',
  'win arm64 exe',
  'linux x64 deb',
  'linux x64 rpm',
  'linux arm64 deb',
  'linux arm64 rpm',
];

export function updateChannelOf(value: unknown): UpdateChannel {
  return UPDATE_CHANNELS.find(channel => channel === value) ?? DEFAULT_UPDATE_CHANNEL;
}

/** Empty where a build has no feed. */
export function feedBaseOf(
  channel: UpdateChannel,
  bases: Readonly<Record<UpdateChannel, string>>,
): string {
  return withoutTrailing(bases[channel], /\//);
}

/** Null for an address that no release may come from. */
function desktopReleaseBase(value: string): string | null {
  const url = URL.parse(value);
  if (!url || !isSafeTransport(url)) return null;
  const { username, password, search, hash } = url;
  if (username || password || search || hash) return null;
  return url.origin + withoutTrailing(url.pathname, /\//);
}

/** Null for a list that offers nothing we know how to install. */
export function parseDesktopRelease(feed: {
  readonly base: string;
  readonly manifest: unknown;
}): DesktopRelease | null {
  const base = desktopReleaseBase(feed.base);
  const { manifest } = feed;
  if (base === null || !isRecord(manifest)) return null;
  const { version, date, files, checksums } = manifest;
  if (typeof version !== 'string' || !RELEASE_VERSION.test(version)) return null;
  if (!Array.isArray(files) || files.length > FILES_MAX) return null;
  const installers = new Map<string, DesktopInstaller>();
  for (const file of files) {
    const installer = installerOf(file, version, base);
    if (installer && !installers.has(installer.name)) installers.set(installer.name, installer);
  }
  if (installers.size === 0) return null;
  const hasSums = checksums === sumsFile(version) || checksums === sumsFile(`v${version}`);
  return {
    version,
    date: typeof date === 'string' && !Number.isNaN(Date.parse(date)) ? date : null,
    installers: [...installers.values()].toSorted((a, b) => rankOf(a) - rankOf(b)),
    checksums: hasSums ? `${base}/releases/${checksums}` : null,
  };
}

function sumsFile(version: string): string {
  return `SHA256SUMS-${version}.txt`;
}

export type InstallerName = Pick<DesktopInstaller, 'os' | 'arch' | 'ext'> & {
  readonly version: string;
};

/** What the name of an installer says of it. */
export function parseInstallerName(name: string): InstallerName | null {
  const found = INSTALLER.exec(name)?.groups;
  if (!found) return null;
  const { version = '' } = found;
  if (found.mac) return { version, os: 'mac', arch: archOf(found.macArch), ext: 'dmg' };
  if (found.win) return { version, os: 'win', arch: archOf(found.winArch), ext: 'exe' };
  const ext = found.package === 'rpm' ? 'rpm' : 'deb';
  return { version, os: 'linux', arch: archOf(found.linuxArch), ext };
}

/** Packages of Linux have names of their own for it. */
function archOf(name: string | undefined): 'arm64' | 'x64' {
  return name === 'arm64' ? 'arm64' : 'x64';
}

function installerOf(file: unknown, version: string, base: string): DesktopInstaller | null {
  if (!isRecord(file) || typeof file.name !== 'string') return null;
  const { name, size } = file;
  const found = parseInstallerName(name);
  if (found?.version !== version) return null;
  return {
    os: found.os,
    arch: found.arch,
    ext: found.ext,
    name,
    url: `${base}/releases/${name}`,
    size: isIntegerWithin(size, 1, Number.MAX_SAFE_INTEGER) ? size : null,
  };
}

function rankOf({ os, arch, ext }: DesktopInstaller): number {
  return ORDER.indexOf(`${os} ${arch} ${ext}`);
}

export function installersFor(release: DesktopRelease, os: ReleaseOs): readonly DesktopInstaller[] {
  return release.installers.filter(installer => installer.os === os);
}

/** The systems for which there is anything. */
export function releaseOsList(release: DesktopRelease): readonly ReleaseOs[] {
  return (['mac', 'win', 'linux'] as const).filter(os => installersFor(release, os).length > 0);
}

export function desktopOsOf(platform: string): ReleaseOs {
  if (platform === 'darwin') return 'mac';
  return platform === 'win32' ? 'win' : 'linux';
}

/** The installer for a computer. Macs and Windows also run what was made for the older processors. */
export function installerFor(
  release: DesktopRelease,
  os: ReleaseOs,
  arch: string,
  linuxPackage: LinuxPackage = 'deb',
): DesktopInstaller | undefined {
  const own = installersFor(release, os);
  const exact = own.find(
    installer => installer.arch === arch && (os !== 'linux' || installer.ext === linuxPackage),
  );
  if (exact || os === 'linux' || arch !== 'arm64') return exact;
  return own.find(installer => installer.arch === 'x64');
}
