/** What is there for the agents that name a file to one of the application's tools. */
import { realpath } from 'node:fs/promises';
import { canonicalPath, isInsideAny } from '../../files/paths.ts';
import { inFolder } from '../../opencode/mapping/mapping-context.ts';
import type { AgentContext } from '../agent-context.ts';
import { callerSession } from './bridge-callers.ts';

/** The agents of the tool session name it by its whole path, or from their folder on. */
export async function seesFile(
  context: AgentContext,
  toolSession: string,
  path: string,
): Promise<boolean> {
  const caller = await callerSession(context, toolSession);
  const chat = caller && context.chat(caller.state.chatId);
  const { env } = context;
  if (!chat || !env) return false;
  const { driver, dirs } = env;
  const { isolatedFilesystem } = driver.capabilities;
  const everywhere = {
    hostPath: (named: string) => driver.hostPath(named) ?? (isolatedFilesystem ? null : named),
  };
  const onHost = inFolder(everywhere, dirs.get(chat.id)).hostPath(path);
  const real = onHost === null ? null : await realpath(onHost).catch(() => null);
  if (real === null || !isolatedFilesystem) return real !== null;
  // A link may lead out of the sandbox: its agent learns nothing of what is there.
  const folders = [context.workFolder(chat.id), ...chat.settings.folders.map(each => each.path)];
  return isInsideAny(real, folders.map(canonicalPath));
}
