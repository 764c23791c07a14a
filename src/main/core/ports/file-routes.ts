/** Sends a call to this computer's files or to those of a server chat, by its first argument. */
import { isRemoteWorkspacePath } from '../../../domain/remote-workspace-path.ts';
import { executionTargetOf } from '../../../domain/task-settings.ts';
import type { PortContext } from '../port-context.ts';

type Route<Rest extends unknown[]> = (place: string, ...rest: Rest) => Promise<unknown>;

/** Without a `remote` handler the paths of servers are refused. */
export function byPath<Rest extends unknown[]>(
  local: Route<Rest>,
  remote: Route<NoInfer<Rest>> = refuseRemotely,
): Route<Rest> {
  return (path, ...rest) => (isRemoteWorkspacePath(path) ? remote : local)(path, ...rest);
}

async function refuseRemotely(): Promise<never> {
  throw new Error('remote-file-operation-not-supported');
}

export function chatRoutes({ store, gates }: Pick<PortContext, 'store' | 'gates'>) {
  return function byChat(local: Route<[]>, remote: Route<[]>): Route<[]> {
    return async chatId => {
      const chat = store.getChat(chatId);
      const isRemote = chat && executionTargetOf(chat.settings).kind === 'remote';
      return isRemote ? remote(gates.knownChat(chatId)) : local(chatId);
    };
  };
}
