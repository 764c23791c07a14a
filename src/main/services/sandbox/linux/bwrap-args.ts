/** What one launch in the sandbox sees of this computer, told as the arguments of bubblewrap. */
import { dirname, join, relative } from 'node:path/posix';
import { assertHostPath, GUEST_RUN_DIR, GUEST_WORK_DIR, isUnderPosix } from '../guest-paths.ts';
import { BRIDGE_WRAPPER, GUEST_ENV_FILE, GUEST_SERVE_DIR } from './guest-wrapper.ts';
import { landlockArgs, type VisiblePath } from './landlock.ts';
import { ENGINE_CACHE, ENGINE_DATA } from './linux-grants.ts';

/** Of the system itself. Nothing else of "/etc" is there for guests. */
export const SYSTEM_ROOTS = [
  '/usr',
  '/lib',
  '/lib64',
  '/lib32',
  '/bin',
  '/sbin',
  '/etc/ssl',
  '/etc/ca-certificates',
  '/etc/pki',
  '/etc/resolv.conf',
  '/etc/hosts',
  '/etc/passwd',
  '/etc/group',
  '/etc/nsswitch.conf',
  '/etc/localtime',
  '/etc/ld.so.cache',
  '/etc/ld.so.conf',
  '/etc/ld.so.conf.d',
  '/etc/alternatives',
  '/etc/fonts',
] as const;

export type SystemEntry =
  | { readonly path: string; readonly kind: 'dir' | 'file' }
  | { readonly path: string; readonly kind: 'symlink'; readonly target: string };

export interface BoundGrant {
  readonly hostPath: string;
  readonly mode: 'ro' | 'rw';
  readonly file: boolean;
}

export interface BwrapLaunch {
  readonly binary: string;
  readonly workDir: string;
  readonly homeDir: string;
  /** Holds the engine's data and cache. */
  readonly stateDir: string;
  readonly cwd: string;
  /** Those of `SYSTEM_ROOTS` that this computer has. */
  readonly system: readonly SystemEntry[];
  /** The application's own folders with programs. */
  readonly toolDirs: readonly string[];
  readonly mounts: readonly BoundGrant[];
  /** With the sockets of this computer's services. */
  readonly bridgeDir: string | null;
  readonly envFile: string | null;
  /** In which a server publishes its socket. */
  readonly serveDir: string | null;
  readonly landlock: boolean;
}

/**
 * Ends with the program: its own arguments follow. Later mounts lie over earlier ones.
 * Whoever starts this makes it a session of its own. Bubblewrap must not make another for the guest:
 * until that is bound to its parent's life, only the process group tells that the two belong together.
 */
export function bwrapArgs(launch: BwrapLaunch): readonly string[] {
  const { binary, workDir, homeDir, stateDir, cwd, system, toolDirs, mounts } = launch;
  const { bridgeDir, envFile, serveDir } = launch;
  assertHostPath(binary, 'binary');
  assertHostPath(workDir, 'work dir');
  assertHostPath(homeDir, 'home');
  assertHostPath(stateDir, 'state dir');
  assertHostPath(cwd, 'cwd');
  const args = ['bwrap', '--unshare-all', '--die-with-parent'];
  const readOnly: VisiblePath[] = [{ path: '/proc' }];
  const readWrite: VisiblePath[] = [{ path: '/dev' }, { path: '/tmp' }];
  const show = (path: string, file = false) => {
    args.push('--ro-bind', path, path);
    readOnly.push({ path, file });
  };

  // The launcher has opened the filter as the file of this number.
  args.push('--cap-drop', 'ALL', '--seccomp', '3');
  args.push('--proc', '/proc', '--dev', '/dev', '--tmpfs', '/tmp', '--tmpfs', '/run');
  for (const entry of system) {
    if (entry.kind === 'symlink') args.push('--symlink', entry.target, entry.path);
    else show(entry.path, entry.kind === 'file');
  }
  args.push('--tmpfs', homeDir);
  readWrite.push({ path: homeDir });

  // Behind a link of the system lies another of its folders, and nothing can be mounted on the link.
  const programDir = dirname(binary);
  if (!system.some(({ path }) => isUnderPosix(programDir, path))) show(programDir);
  for (const { hostPath, mode, file } of byDepth(mounts)) {
    assertHostPath(hostPath, 'mount');
    args.push(mode === 'rw' ? '--bind' : '--ro-bind', hostPath, hostPath);
    (mode === 'rw' ? readWrite : readOnly).push({ path: hostPath, file });
  }
  // Over the grants: who may write to the project that holds our programs must not change them.
  for (const folder of toolDirs) {
    assertHostPath(folder, 'tool dir');
    show(folder);
  }
  args.push('--bind', join(stateDir, 'share'), join(homeDir, ENGINE_DATA));
  args.push('--bind', join(stateDir, 'cache'), join(homeDir, ENGINE_CACHE));
  args.push('--bind', workDir, workDir);
  readWrite.push({ path: workDir });
  const shown = [
    programDir,
    workDir,
    homeDir,
    ...toolDirs,
    ...mounts.map(({ hostPath }) => hostPath),
  ];
  const hasAlias = hasWorkAlias(shown);
  if (hasAlias) {
    args.push('--bind', workDir, GUEST_WORK_DIR);
    readWrite.push({ path: GUEST_WORK_DIR });
  }

  if (bridgeDir !== null) {
    assertHostPath(bridgeDir, 'bridge dir');
    args.push('--ro-bind', bridgeDir, GUEST_RUN_DIR);
    readOnly.push({ path: GUEST_RUN_DIR });
  }
  if (envFile !== null) {
    assertHostPath(envFile, 'env file');
    args.push('--ro-bind', envFile, GUEST_ENV_FILE);
    readOnly.push({ path: GUEST_ENV_FILE, file: true });
  }
  if (serveDir !== null) {
    assertHostPath(serveDir, 'serve dir');
    args.push('--bind', serveDir, GUEST_SERVE_DIR);
    readWrite.push({ path: GUEST_SERVE_DIR });
  }
  const isShown = shown.some(path => isUnderPosix(cwd, path));
  args.push('--chdir', hasAlias || isShown ? cwd : withoutWorkAlias(cwd, workDir), '--');
  if (launch.landlock) args.push(...landlockArgs(readOnly, readWrite));
  args.push('/bin/sh', '-c', BRIDGE_WRAPPER, 'tarn-sandbox', binary);
  return args;
}

/**
 * Guests see the work folder also as "/work", unless this computer has a folder of that name with
 * something that they are to see.
 */
export function hasWorkAlias(shown: readonly string[]): boolean {
  return !shown.some(path => isUnderPosix(path, GUEST_WORK_DIR));
}

function withoutWorkAlias(path: string, workDir: string): string {
  return isUnderPosix(path, GUEST_WORK_DIR) ? join(workDir, relative(GUEST_WORK_DIR, path)) : path;
}

/** A folder inside another one has its own mode only when it is mounted after it. */
function byDepth(mounts: readonly BoundGrant[]): readonly BoundGrant[] {
  const depth = ({ hostPath }: BoundGrant) => hostPath.split('/').filter(Boolean).length;
  return mounts.toSorted((one, other) => depth(one) - depth(other));
}
