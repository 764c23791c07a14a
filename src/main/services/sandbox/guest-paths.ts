/** Where things lie for processes in a sandbox. */
import { posix } from 'node:path';
import type { Mount } from './sandbox-driver.ts';

/** The work folders of the chats, as guests of an isolated environment see them. */
export const GUEST_WORK_DIR = '/work';
/** Where granted folders appear in the virtual machine. */
export const GUEST_MOUNT_ROOT = '/mnt/tarn';
/** What the image of the virtual machine brings. */
export const GUEST_IMAGE_DIR = '/opt/tarn';
/** The files of one run in a Linux guest. */
export const GUEST_RUN_DIR = '/run/tarn';

export function guestImageProgram(name: string): string {
  return `${GUEST_IMAGE_DIR}/bin/${name}`;
}

/** Equal paths count as under each other. */
export function isUnderPosix(child: string, parent: string): boolean {
  const path = withSingleSlashes(child);
  const folder = withSingleSlashes(parent);
  return path === folder || path.startsWith(`${folder}/`);
}

/** For guests that see granted folders where they lie. Null for what they don't see. */
export function identityHostPath(
  guestPath: string,
  workdir: string,
  mounts: readonly Pick<Mount, 'hostPath'>[],
): string | null {
  if (guestPath.split('/').includes('..')) return null;
  if (guestPath === GUEST_WORK_DIR) return workdir;
  if (guestPath.startsWith(`${GUEST_WORK_DIR}/`)) {
    return posix.join(workdir, guestPath.slice(GUEST_WORK_DIR.length));
  }
  return mounts.some(({ hostPath }) => isUnderPosix(guestPath, hostPath)) ? guestPath : null;
}

export function assertHostPath(path: string, role: string): void {
  if (path.startsWith('/') && !hasControlCharacters(path)) return;
  const rule = 'must be an absolute path without control characters';
  throw new Error(`${role} ${rule}: ${JSON.stringify(path)}`);
}

/** They would end a line of the scripts and profiles that name the path. */
export function hasControlCharacters(text: string): boolean {
  return /\p{Cc}/u.test(text);
}

function withSingleSlashes(path: string): string {
  return path.replace(/\/+/g, '/').replace(/\/$/, '');
}
