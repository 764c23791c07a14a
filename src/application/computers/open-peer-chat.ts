/**
 * Opens a chat of another computer. One that runs on a server needs no computer between: where this
 * one knows the server, it becomes a chat of its own.
 */
import { sameServerAddress } from '../../domain/servers/server-address.ts';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';
import type { AppCore } from '../app/app-core.ts';

type Opener = Pick<
  AppCore,
  'store' | 'ports' | 'toasts' | 'navigation' | 'chats' | 'peers' | 'disposed'
>;

export async function openPeerChat(app: Opener, deviceId: string, chatId: string): Promise<void> {
  if (app.disposed) return;
  const { store, ports, toasts, navigation, chats, peers } = app;
  const { remoteConnections, draftSettings, peers: known } = store.get();
  const chat = known.views[deviceId]?.chats.find(({ id }) => id === chatId);
  if (!chat?.server) return peers.openChat(deviceId, chatId);

  const { serverRef } = chat;
  const connection =
    serverRef &&
    remoteConnections.find(({ address }) => sameServerAddress(address, serverRef.address));
  if (!connection) {
    const name = known.state.devices.find(({ id }) => id === deviceId)?.name ?? '';
    return toasts.toastKey('peers.serverChatHint', 'info', { server: chat.server, name });
  }
  const isStillHere = navigation.claim();
  const { directory, modelId = draftSettings.modelId, sessionId } = serverRef;
  const executionTarget = { kind: 'remote', connectionId: connection.id, directory } as const;
  const settings = { ...DEFAULT_TASK_SETTINGS, modelId, executionTarget };
  const own = await toasts.guarded(ports.remote.attach(settings, sessionId), null);
  if (!own || !isStillHere()) return;
  peers.select(null);
  chats.selectChat(own.id);
  if (chat.title.trim() !== '' && chat.title !== own.title) {
    await chats.renameChat(own.id, chat.title);
  }
}
