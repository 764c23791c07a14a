import { copyWorkFolder } from '../../files/copy-work-folder.ts';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { AgentContext } from '../agent-context.ts';
import { engineDirectory } from './engine-directory.ts';

const WORK_FOLDER_FORK_TIMEOUT_MS = 300_000;
const COPY_ALL = 'if [ -d "$1" ]; then cp -a -- "$1/." "$2/"; fi';

/** Gives a fork the files of its source, and the names of the folders that were left out. */
export async function copyForkFolder(
  context: AgentContext,
  driver: SandboxDriver,
  {
    from,
    to,
    directory,
  }: { readonly from: string; readonly to: string; readonly directory: string },
): Promise<readonly string[]> {
  const target = context.workFolder(to);
  if (driver.guestPath(target) !== null) return copyWorkFolder(context.workFolder(from), target);
  const source = engineDirectory(context, driver, from);
  const { code, stdout, stderr } = await driver.exec({
    command: ['sh', '-c', COPY_ALL, 'copy', source.directory, directory],
    timeoutMs: WORK_FOLDER_FORK_TIMEOUT_MS,
  });
  if (code !== 0) throw new Error(stderr.trim() || stdout.trim() || 'copy failed');
  return [];
}
