/** The granted folders: checked when they are granted, and again whenever a guest is to see them. */
import type { Stats } from 'node:fs';
import { lstat, realpath } from 'node:fs/promises';
import { normalize } from 'node:path/posix';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { realPlace } from '../../files/paths.ts';
import { assertHostPath } from '../guest-paths.ts';
import type { Mount } from '../sandbox-driver.ts';
import type { BoundGrant } from './bwrap-args.ts';
import { assertMountGrantable, type LinuxGrantScope } from './linux-grants.ts';

/** The grant under its real path. Fails when no sandbox may have the folder. */
export function acceptedGrant({ hostPath, mode }: Mount, scope: LinuxGrantScope): Mount {
  assertHostPath(hostPath, 'mount');
  const named = normalize(hostPath).replace(/(?<=.)\/$/, '');
  const place = realPlace(named);
  for (const path of new Set([named, place])) assertMountGrantable({ hostPath: path, mode }, scope);
  return { hostPath: place, guestPath: '', mode };
}

/** Leaves out what is gone, or has become another place since it was granted. */
export async function presentGrants(
  grants: readonly Mount[],
  scope: LinuxGrantScope,
  log: (line: string) => void,
): Promise<readonly BoundGrant[]> {
  const present: BoundGrant[] = [];
  for (const grant of grants) {
    const { hostPath, mode } = grant;
    const status = await lstat(hostPath).catch(() => null);
    const problem = status ? await changeOf(grant, status, scope) : 'does not exist';
    if (problem !== null) log(`bwrap: granted folder ${hostPath} ${problem}; left out`);
    else if (status) present.push({ hostPath, mode, file: !status.isDirectory() });
  }
  return present;
}

async function changeOf(
  { hostPath, mode }: Mount,
  status: Stats,
  scope: LinuxGrantScope,
): Promise<string | null> {
  const place = await realpath(hostPath).catch(() => null);
  if (place === null) return 'does not resolve (a dangling symlink on the way)';
  if (place !== hostPath) {
    const moved = 'outside the granted folder (renamed or replaced by a symlink)';
    return `resolves to ${place}, ${refusalOf({ hostPath: place, mode }, scope) ?? moved}`;
  }
  return status.isSymbolicLink() ? 'changed during the check' : null;
}

function refusalOf(grant: Pick<Mount, 'hostPath' | 'mode'>, scope: LinuxGrantScope): string | null {
  try {
    assertMountGrantable(grant, scope);
    return null;
  } catch (error) {
    return `which cannot be granted (${messageOf(error)})`;
  }
}
