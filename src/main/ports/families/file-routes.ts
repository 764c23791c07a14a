/** Sends a call to this computer's files or to those of a server chat, by its first argument. */
import { isRemoteWorkspacePath } from '../../../domain/servers/remote-workspace-path.ts';
import { executionTargetOf } from '../../../domain/tasks/task-settings.ts';
import type { PortContext } from '../port-context.ts';

type Route<Rest extends unknown[], Answer> = (place: string, ...rest: Rest) => Promise<Answer>;

/** Without a `remote` handler the paths of servers are refused. */
export function byPath<Rest extends unknown[], Answer, RemoteAnswer = never>(
  local: Route<Rest, Answer>,
  remote: Route<Rest, RemoteAnswer> = refuseRemotely,
): Route<Rest, Answer | RemoteAnswer> {
  return async (path, ...rest) =>
    isRemoteWorkspacePath(path) ? remote(path, ...rest) : local(path, ...rest);
}

async function refuseRemotely(): Promise<never> {
  throw new Error('remote-file-operation-not-supported');
}

export function chatRoutes({ store, gates }: Pick<PortContext, 'store' | 'gates'>) {
  return function byChat<Answer, RemoteAnswer>(
    local: Route<[], Answer>,
    remote: Route<[], RemoteAnswer>,
  ): Route<[], Answer | RemoteAnswer> {
    return async chatId => {
      const chat = store.getChat(chatId);
      const isRemote = chat && executionTargetOf(chat.settings).kind === 'remote';
      return isRemote ? remote(gates.knownChat(chatId)) : local(chatId);
    };
  };
}
