/**
 * One chat of another computer as an application of its own, so that the screens of a chat show it
 * like any other. Where that computer can be driven its own application soon takes over.
 */
import type { MessageAttachment } from '../../domain/chats/chat-records.ts';
import { isOutcomeUnknown } from '../../domain/ports/port-errors.ts';
import type { StreamEvent } from '../../domain/ports/port-events.ts';
import { Emitter } from '../../shared/emitter.ts';
import { buildPortsApi } from '../../shared/ports-api.ts';
import { AppCore } from '../app/app-core.ts';
import { initialAppState } from '../app/app-state.ts';
import { withEntry } from '../app/record-changes.ts';
import { sentMessage } from '../chats/sending/sent-messages.ts';
import { type ClientPlatform, controlledCapabilities } from '../ports/capabilities.ts';
import { createPorts } from '../ports/create-ports.ts';
import { PeerChatInfo, peerChatId } from './peer-chat-info.ts';
import { peerChatCalls, sendToPeer } from './peer-chat-ports.ts';
import { type PeerChat, peerFeedKey } from './peers-state.ts';

export interface PeerChatApp {
  readonly app: AppCore;
  readonly info: PeerChatInfo;
  dispose(): void;
}

export async function openPeerChatApp(
  home: AppCore,
  chat: PeerChat,
  pickFolder: () => Promise<string | null>,
): Promise<PeerChatApp> {
  const events = new Emitter<StreamEvent>();
  const id = peerChatId(chat);
  const info = new PeerChatInfo(home, chat, tellInfo);
  const shownAsSent = new Set<string>();
  const raw = buildPortsApi(peerChatCalls({ home, chat, info, pickFolder, onStopped }), {
    attachFiles: files => home.ports.files.attachFiles(files),
    onEvent: listener => events.subscribe(listener),
  });
  const app = new AppCore(await createPorts(raw), home.shell, {
    capabilities: capabilitiesOf(home, chat.deviceId),
    version: () => home.version,
    window: home.window,
    drafts: home.drafts,
    sendDraft,
    initialState: {
      ...initialAppState(home.capabilities.executionPlatform),
      settings: home.store.get().settings,
      chats: [info.chat()],
      activeChatId: id,
    },
  });
  const unsubscribe = [
    followFeed(),
    home.store.select(({ peers }) => peers.views[chat.deviceId], tellChat),
    home.store.select(
      ({ settings }) => settings,
      () => app.settings.adopt(info.settings()),
    ),
  ];
  await app.start();
  app.chats.selectChat(id);
  return {
    app,
    info,
    dispose() {
      for (const end of unsubscribe) end();
      app.dispose();
    },
  };

  function tellChat(): void {
    events.emit({ port: 'agent', event: { type: 'chat.updated', chat: info.chat() } });
  }

  function tellInfo(): void {
    events.emit({ port: 'catalog', models: info.models() });
    events.emit({ port: 'sandbox', state: info.sandbox() });
    app.settings.adopt(info.settings());
    tellChat();
  }

  /** Whether the other computer still does what it had not begun is seen in the feed. */
  function onStopped(): void {
    for (const sentId of shownAsSent) app.history.dropSent(id, sentId);
    shownAsSent.clear();
  }

  function followFeed(): () => void {
    const key = peerFeedKey(chat.deviceId, chat.chatId);
    return home.ports.remoteControl.subscribe(event => {
      if (event.type === 'feed' && peerFeedKey(event.feed.deviceId, event.feed.chatId) === key) {
        const { messages } = event.feed;
        events.emit({ port: 'agent', event: { type: 'messages.reset', chatId: id, messages } });
      }
      if (event.type === 'message' && peerFeedKey(event.deviceId, event.chatId) === key) {
        const { message } = event;
        events.emit({ port: 'agent', event: { type: 'message.updated', chatId: id, message } });
      }
      if (event.type === 'feed-error' && peerFeedKey(event.deviceId, event.chatId) === key) {
        app.store.patch(({ messageErrors }) => ({
          messageErrors: withEntry(messageErrors, id, event.error),
        }));
      }
    });
  }

  /** The other computer keeps the queue: until the message is in the feed, it is shown as sent. */
  async function sendDraft(
    text: string,
    attachments: readonly MessageAttachment[],
    now: boolean,
  ): Promise<boolean> {
    const shown = sentMessage({ text: text.trim(), attachments });
    app.drafts.delete(id);
    app.history.showSent(id, shown);
    shownAsSent.add(shown.id);
    try {
      await sendToPeer(home, chat, { text, attachments, now });
      return true;
    } catch (error) {
      app.toasts.report(error);
      if (isOutcomeUnknown(error)) return true;
      app.history.dropSent(id, shown.id);
      app.drafts.restore(id, { text, attachments });
      return false;
    }
  }
}

function capabilitiesOf(home: AppCore, deviceId: string) {
  const { devices } = home.store.get().peers.state;
  const { name = '', platform = 'linux' } = devices.find(({ id }) => id === deviceId) ?? {};
  const system: ClientPlatform = platform === 'web' ? 'linux' : platform;
  return controlledCapabilities(home.capabilities, { id: deviceId, name }, system);
}
