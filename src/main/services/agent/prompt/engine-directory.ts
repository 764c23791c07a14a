import { posix } from 'node:path';
import { GUEST_WORK_DIR } from '../../sandbox/guest-paths.ts';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { AgentContext } from '../agent-context.ts';

export interface EngineDirectory {
  /** As the engine sees it. */
  readonly directory: string;
  /** On this computer; null when the folder exists only in the sandbox. */
  readonly host: string | null;
}

/** Where a chat's agent works. */
export function engineDirectory(
  context: AgentContext,
  driver: Pick<SandboxDriver, 'guestPath'>,
  chatId: string,
): EngineDirectory {
  const host = context.workFolder(chatId);
  const directory = driver.guestPath(host);
  return directory === null
    ? { directory: posix.join(GUEST_WORK_DIR, chatId), host: null }
    : { directory, host };
}
