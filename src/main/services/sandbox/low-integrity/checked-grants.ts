/** Which folders a start may open, and which of them get the label that lets the sandbox write. */
import { isInside } from '../../files/paths.ts';
import type { Mount } from '../sandbox-driver.ts';
import {
  assertMountGrantable,
  assertWindowsPath,
  type GrantScope,
  windowsPathOf,
} from '../windows-grants.ts';
import type { LabelEntry } from './integrity-labels.ts';
import type { WindowsFiles } from './windows-files.ts';

export interface CheckedGrants {
  readonly mounts: readonly Mount[];
  readonly labels: readonly LabelEntry[];
}

export async function checkedGrants(
  asked: readonly Mount[],
  scope: GrantScope,
  { realpath }: Pick<WindowsFiles, 'realpath'>,
): Promise<CheckedGrants> {
  const mounts = asked.map(mount => ({
    ...mount,
    hostPath: assertWindowsPath(mount.hostPath, 'mount'),
  }));
  const places = await Promise.all(mounts.map(({ hostPath }) => realpath(hostPath)));
  const labels = mounts.map((mount, at) =>
    labelEntry(mount, windowsPathOf(places[at] ?? undefined) ?? mount.hostPath, mounts),
  );
  for (const { path, mode } of labels) {
    assertMountGrantable({ hostPath: path, mode }, scope, scope.dataDir);
  }
  return { mounts, labels };
}

/** A link into another grant opens no more than that grant does. */
function labelEntry(mount: Mount, path: string, mounts: readonly Mount[]): LabelEntry {
  if (isWithin(path, mount)) return { path, mode: mount.mode };
  const others = mounts.filter(other => other !== mount);
  const [owner] = others
    .filter(other => isWithin(path, other))
    .sort((one, other) => other.hostPath.length - one.hostPath.length);
  if (owner) return { path, mode: owner.mode };
  // Whoever may write to the folder above could have put the link there.
  if (others.some(other => isWithin(mount.hostPath, other))) {
    throw new Error(
      `grant was replaced by a symlink/rename: ${mount.hostPath} resolves to ${path}`,
    );
  }
  return { path, mode: mount.mode };
}

function isWithin(path: string, { hostPath }: Mount): boolean {
  return isInside(path, hostPath, 'win32');
}
