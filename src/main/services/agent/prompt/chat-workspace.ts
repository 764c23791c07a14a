import { dirname, join } from 'node:path';
import { canonicalPath, isInside } from '../../files/paths.ts';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { AgentContext } from '../agent-context.ts';
import type { Workspace } from './workspace-staging.ts';

/** The work folders of the chats, for writes that the agents see only when they are whole. */
export function chatWorkspace(
  context: AgentContext,
  driver: SandboxDriver,
  stagingName: 'skills-staging' | 'attachments-staging',
): Workspace {
  const root = context.options.workRoot;
  return {
    root,
    staging: join(dirname(root), stagingName),
    isVisible: folder => visibleToAgent(context, driver, folder),
  };
}

function visibleToAgent({ env }: AgentContext, driver: SandboxDriver, folder: string): boolean {
  if (driver.guestPath(folder) !== null) return true;
  if (env?.driver !== driver) return false;
  return env.settings.folders.some(({ path }) => isInside(folder, canonicalPath(path)));
}
