import { canonicalPath } from '../../files/paths.ts';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';

/** The names under which the agent's requests may mean the granted folders. */
export function permissionRootAliases(
  folders: readonly string[],
  driver: Pick<SandboxDriver, 'guestPath'> | null,
): readonly string[] {
  return folders.flatMap(folder => [driver?.guestPath(folder) ?? folder, canonicalPath(folder)]);
}
