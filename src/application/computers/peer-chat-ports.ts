/**
 * Answers what the screens of one chat ask of their computer, by what another computer does for those
 * who watch it or write to it. Whatever else they ask for fails.
 */
import type { MessageAttachment, MessageRecord } from '../../domain/chats/chat-records.ts';
import type { PeerOutcome } from '../../domain/computers/peer-views.ts';
import { assertPeerOutcome } from '../../domain/computers/peers.ts';
import type { PortClient } from '../../domain/ports/port-contract.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import type { PortFamilyName } from '../../shared/ports-api.ts';
import type { AppCore } from '../app/app-core.ts';
import type { PeerChatInfo } from './peer-chat-info.ts';
import { type PeerChat, peerFeedKey } from './peers-state.ts';

type Answers = { readonly [Family in PortFamilyName]?: Partial<PortClient<Family>> };

export interface PeerChatPortsOptions {
  readonly home: AppCore;
  readonly chat: PeerChat;
  readonly info: PeerChatInfo;
  /** Has the user choose a folder over there. */
  readonly pickFolder: () => Promise<string | null>;
  readonly onStopped: () => void;
}

export function peerChatCalls(options: PeerChatPortsOptions) {
  const answers: Readonly<Record<string, Readonly<Record<string, unknown>>>> = answersOf(options);
  return async (method: string, args: readonly unknown[]): Promise<unknown> => {
    const [family = '', name = ''] = method.split('.');
    const answer = answers[family]?.[name];
    if (typeof answer !== 'function') throw new VerdalError('remote-control-method-unavailable');
    return answer(...args);
  };
}

function answersOf(options: PeerChatPortsOptions): Answers {
  const { home, chat, info, pickFolder, onStopped } = options;
  const { remoteControl, auth, files } = home.ports;
  const { deviceId, chatId } = chat;
  const done = async (change: Promise<PeerOutcome>) => assertPeerOutcome(await change);
  return {
    auth: { state: async () => auth.state() },
    balance: {
      // Who pays for that computer's tasks is seen there.
      snapshot: async () => ({ balance: null, router: { kind: 'online' }, fetchedAt: null }),
    },
    settings: {
      load: async () => info.settings(),
      // The user's stars are theirs wherever they set them; nothing else is kept from here.
      save: async ({ favouriteModels = [] }) => home.settings.patchSettings({ favouriteModels }),
    },
    catalog: {
      list: async () => info.models(),
      refresh: async () => {
        await info.read(true);
        return info.models();
      },
    },
    skills: { list: async () => info.skills() },
    sandbox: {
      state: async () => info.sandbox(),
      hostPermissions: async () => info.permissions(),
      // The main process asks for every change that widens what a task may do.
      confirmHostAccess: async () => true,
      pickFolder,
      pickFiles: imagesOnly => files.pickFiles(imagesOnly),
    },
    files: {
      workFolderPath: async () => info.workFolder(),
      find: (root, query) => remoteControl.findFiles(deviceId, chatId, root, query),
      attachPath: path => remoteControl.attachPath(deviceId, chatId, path),
    },
    // What a copy costs there is that computer's to ask.
    remote: { quoteCloudAction: async () => null },
    agent: {
      listChats: async () => [info.chat()],
      messages: () => readFeed(home, chat),
      subagents: async () => [],
      queues: async () => ({}),
      send: async (_, text, attachments) => {
        await sendToPeer(home, chat, { text, attachments });
        return true;
      },
      stop: async () => {
        await done(remoteControl.stop(deviceId, chatId));
        onStopped();
      },
      compact: () => done(remoteControl.compact(deviceId, chatId)),
      updateSettings: async (_, settings) => {
        await done(remoteControl.configure(deviceId, chatId, settings, info.chat().settings));
        await info.read();
      },
      revertPreview: (_, messageId) => remoteControl.revertPreview(deviceId, chatId, messageId),
      revert: async (_, messageId) => {
        await done(remoteControl.revert(deviceId, chatId, messageId));
        return [];
      },
      unrevert: async () => {
        await done(remoteControl.unrevert(deviceId, chatId));
        return [];
      },
      // The window shows the new chat in the place of this one.
      fork: async (_, messageId) => {
        await home.peers.fork(deviceId, chatId, messageId);
        return info.chat();
      },
    },
  };
}

interface PeerMessage {
  readonly text: string;
  readonly attachments: readonly MessageAttachment[];
  /** Stops what the agent does, in place of waiting for its end. */
  readonly now?: boolean;
}

/** Fails only when the message has certainly not arrived. */
export async function sendToPeer(
  { ports }: AppCore,
  { deviceId, chatId }: PeerChat,
  { text, attachments, now = false }: PeerMessage,
): Promise<void> {
  const ids = attachments.map(({ id }) => id);
  const outcome = await ports.remoteControl.send(deviceId, chatId, text.trim(), ids, now);
  if (outcome.state === 'rejected') throw new VerdalError(outcome.error ?? 'internal');
}

/** The window follows the chat already: its feed comes unasked, or why it doesn't. */
async function readFeed(home: AppCore, chat: PeerChat): Promise<readonly MessageRecord[]> {
  const { deviceId, chatId } = chat;
  const key = peerFeedKey(deviceId, chatId);
  const { feeds, feedErrors, views } = home.store.get().peers;
  const known = feeds[key];
  if (known && feedErrors[key] === undefined) return known.messages;
  const { promise, resolve, reject } = Promise.withResolvers<readonly MessageRecord[]>();
  const unsubscribe = home.ports.remoteControl.subscribe(event => {
    if (event.type === 'feed' && peerFeedKey(event.feed.deviceId, event.feed.chatId) === key) {
      resolve(event.feed.messages);
    }
    if (event.type === 'feed-error' && peerFeedKey(event.deviceId, event.chatId) === key) {
      reject(new VerdalError(event.error));
    }
    if (event.type === 'view' && event.view.deviceId === deviceId && event.view.error !== null) {
      reject(new VerdalError(event.view.error));
    }
  });
  // What went wrong before is tried again.
  if (feedErrors[key] !== undefined || views[deviceId]?.error) home.peers.refresh();
  return promise.finally(unsubscribe);
}
