/**
 * What macOS lets a program of the process sandbox do, in the language of its sandbox profiles:
 * nothing but what stands here. The program's own children are bound by the same profile.
 */
import { dirname } from 'node:path/posix';
import { assertHostPath, hasControlCharacters } from '../guest-paths.ts';
import { assertPort } from '../ports.ts';
import type { Mount } from '../sandbox-driver.ts';

export const SYSTEM_READ_SUBPATHS: readonly string[] = [
  '/System',
  '/usr',
  '/bin',
  '/sbin',
  '/Library',
  '/private/etc',
  '/private/var/db',
  '/private/var/select',
  '/opt/homebrew',
];

const DEVICE_READ_LITERALS = [
  '/dev',
  '/dev/null',
  '/dev/zero',
  '/dev/random',
  '/dev/urandom',
  '/dev/dtracehelper',
  '/dev/tty',
  '/dev/ptmx',
  '/dev/stdin',
  '/dev/stdout',
  '/dev/stderr',
];

const DEVICE_WRITE_LITERALS = [
  '/dev/null',
  '/dev/zero',
  '/dev/dtracehelper',
  '/dev/tty',
  '/dev/ptmx',
  '/dev/stdout',
  '/dev/stderr',
];

/** None of them resolves names: the egress proxy does that, for the hosts that a task may reach. */
const MACH_SERVICES = [
  // Users and groups.
  'com.apple.system.opendirectoryd.libinfo',
  'com.apple.system.opendirectoryd.membership',
  // What the caches of these look-ups and of time zones listen to.
  'com.apple.system.notification_center',
  'com.apple.system.logger',
  'com.apple.logd',
  // Certificates, against the roots of the system.
  'com.apple.trustd',
  'com.apple.trustd.agent',
  // The user's temporary folder and cache.
  'com.apple.bsd.dirhelper',
  // Preferences and file watching: these services apply the caller's own sandbox.
  'com.apple.cfprefsd.daemon',
  'com.apple.cfprefsd.agent',
  'com.apple.FSEvents',
];

const TERMINALS = '(regex #"^/dev/ttys[0-9]+$")';

/** All paths are real ones: the system knows no others when it checks. */
export interface SeatbeltProfileInput {
  readonly binary: string;
  readonly workDir: string;
  readonly stateHome: string;
  readonly mounts: readonly Pick<Mount, 'hostPath' | 'mode'>[];
  /** Of the services of this computer. */
  readonly ports: readonly number[];
  /** On which the program itself may listen. */
  readonly bindPort?: number | undefined;
  /** On which a preview server may listen, and which it may also reach. */
  readonly bindPorts?: readonly number[] | undefined;
  /** Further folders that may be read and run from. */
  readonly toolPaths?: readonly string[] | undefined;
}

/** Fails on a path or a port that has no place in a profile: half a profile protects nobody. */
export function seatbeltProfile(input: SeatbeltProfileInput): string {
  const { binary, workDir, stateHome, mounts, ports, bindPort, bindPorts = [] } = input;
  const { toolPaths = [] } = input;
  assertHostPath(binary, 'binary');
  assertHostPath(workDir, 'work dir');
  assertHostPath(stateHome, 'state home');
  for (const path of toolPaths) assertHostPath(path, 'tool path');
  for (const { hostPath } of mounts) assertHostPath(hostPath, 'mount');
  if (bindPort !== undefined) assertPort(bindPort, 'bind port');
  for (const port of bindPorts) assertPort(port, 'server port');
  for (const port of ports) assertPort(port, 'service port');

  const own = [workDir, stateHome];
  const granted = mounts.map(({ hostPath }) => hostPath);
  const writable = mounts.filter(({ mode }) => mode === 'rw').map(({ hostPath }) => hostPath);
  const readable = subpaths([
    ...SYSTEM_READ_SUBPATHS,
    dirname(binary),
    ...own,
    ...toolPaths,
    ...granted,
  ]);
  return `${[
    '(version 1)',
    '(deny default)',
    '; processes',
    '(allow process-fork)',
    rule('process-exec*', [`(literal ${sbString(binary)})`, ...readable]),
    '(allow process-info* (target same-sandbox))',
    '(allow signal (target same-sandbox))',
    '(allow sysctl-read)',
    rule(
      'mach-lookup',
      MACH_SERVICES.map(service => `(global-name ${sbString(service)})`),
    ),
    '(allow ipc-posix-shm*)',
    '; files',
    '(allow file-read-metadata)',
    rule('file-read*', [
      ...literals(['/', ...DEVICE_READ_LITERALS]),
      ...subpaths(['/dev/fd']),
      ...readable,
    ]),
    rule('file-write*', [
      ...literals(DEVICE_WRITE_LITERALS),
      ...subpaths(['/dev/fd', ...own, ...writable]),
    ]),
    '; terminals: those that the program opened itself',
    '(allow pseudo-tty)',
    `(allow file-read* file-write* (require-all ${TERMINALS} (extension "com.apple.sandbox.pty")))`,
    `(allow file-ioctl ${literals(['/dev/null', '/dev/tty', '/dev/ptmx']).join(' ')} ${TERMINALS})`,
    '; network',
    ...(bindPort === undefined ? [] : listening(bindPort)),
    ...ascending(bindPorts).flatMap(port => [...listening(port), reaching(port)]),
    ...ascending(ports).map(reaching),
  ].join('\n')}\n`;
}

/** The value as a string of the profile's language. */
function sbString(value: string): string {
  if (hasControlCharacters(value)) {
    throw new Error(`control character in sandbox profile value: ${JSON.stringify(value)}`);
  }
  return `"${value.replace(/[\\"]/g, '\\$&')}"`;
}

function rule(operation: string, filters: readonly string[]): string {
  return `(allow ${operation}\n${filters.map(filter => `  ${filter}`).join('\n')})`;
}

function literals(paths: readonly string[]): readonly string[] {
  return paths.map(path => `(literal ${sbString(path)})`);
}

function subpaths(paths: readonly string[]): readonly string[] {
  return [...new Set(paths)].map(path => `(subpath ${sbString(path)})`);
}

function listening(port: number): readonly string[] {
  const local = `(local tcp "localhost:${port}")`;
  return [`(allow network-bind ${local})`, `(allow network-inbound ${local})`];
}

function reaching(port: number): string {
  return `(allow network-outbound (remote tcp "localhost:${port}"))`;
}

function ascending(ports: readonly number[]): readonly number[] {
  return [...new Set(ports)].sort((one, other) => one - other);
}
