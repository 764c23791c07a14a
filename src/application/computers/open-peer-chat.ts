/**
 * Opens a chat of another computer. One that runs on a server needs no computer between: where this
 * one knows the server, it becomes a chat of its own.
 */
import { sameServerAddress } from '../../domain/servers/server-address.ts';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { ChatsController } from '../chats/chats-controller.ts';
import type { PeersController } from './peers-controller.ts';

interface OpenerDeps
  extends Pick<ControllerDeps, 'store' | 'ports' | 'toasts' | 'selectChat' | 'claimNavigation'> {
  readonly peers: PeersController;
  readonly chats: Pick<ChatsController, 'renameChat'>;
}

export async function openPeerChat(
  { store, ports, toasts, selectChat, claimNavigation, peers, chats }: OpenerDeps,
  deviceId: string,
  chatId: string,
): Promise<void> {
  const { remoteConnections, draftSettings, peers: known } = store.get();
  const chat = known.views[deviceId]?.chats.find(({ id }) => id === chatId);
  if (!chat?.server) {
    peers.openChat(deviceId, chatId);
    return;
  }

  const { serverRef } = chat;
  const connection =
    serverRef &&
    remoteConnections.find(({ address }) => sameServerAddress(address, serverRef.address));
  if (!connection) {
    const name = known.state.devices.find(({ id }) => id === deviceId)?.name ?? '';
    toasts.toastKey('peers.serverChatHint', 'info', { server: chat.server, name });
    return;
  }
  const isStillHere = claimNavigation();
  const { directory, modelId = draftSettings.modelId, sessionId } = serverRef;
  const executionTarget = { kind: 'remote', connectionId: connection.id, directory } as const;
  const settings = { ...DEFAULT_TASK_SETTINGS, modelId, executionTarget };
  const own = await toasts.guarded(ports.remote.attach(settings, sessionId), null);
  if (!own || !isStillHere()) return;
  peers.select(null);
  selectChat(own.id);
  if (chat.title.trim() !== '' && chat.title !== own.title) {
    await chats.renameChat(own.id, chat.title);
  }
}
