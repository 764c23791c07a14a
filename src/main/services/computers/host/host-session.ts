/** One computer that watches or drives this one, for as long as its channel stands. */

import type { PeerChat } from '../../../../domain/computers/peer-views.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import type { SecureChannel } from '../channel/secure-channel.ts';
import { FollowedFeed } from './followed-feed.ts';
import type { HostRights } from './host-rights.ts';
import type { PeerChatForm } from './peer-chat-list.ts';
import { PeerUploads, type UploadRoom } from './peer-uploads.ts';
import { PortEventFeed } from './port-event-feed.ts';

interface HostEvent {
  readonly type: string;
  readonly chat_id?: string;
  readonly [field: string]: unknown;
}

export class HostSession {
  readonly channel: SecureChannel;
  readonly uploads: PeerUploads;
  readonly feed: FollowedFeed;
  readonly ports: PortEventFeed;
  /** How it last asked for the chats; those that it is told unasked come in the same form. */
  listing: PeerChatForm = { servers: false, titleLabels: false };
  readonly #rights: HostRights;
  #isListDue = false;

  constructor(channel: SecureChannel, rights: HostRights, room: UploadRoom) {
    this.channel = channel;
    this.#rights = rights;
    this.uploads = new PeerUploads(room);
    const whenClear = (act: () => void) => channel.whenClear(act);
    this.feed = new FollowedFeed({
      whenClear,
      send: event => this.tell(event),
      isShown: chatId => rights.allows(channel, 'subscribe') && rights.isHostable(chatId),
    });
    this.ports = new PortEventFeed({
      whenClear,
      send: event => this.#tryToTell(event),
      sendResync: () => this.tell({ type: 'port-resync' }),
      isAllowed: () => rights.allows(channel, 'port.events'),
    });
  }

  /** What is too large for the channel has to be read from there. */
  tell(event: HostEvent): void {
    if (this.#tryToTell(event) || event.chat_id === undefined) return;
    this.#tryToTell({ type: 'stale', chat_id: event.chat_id });
  }

  /** Tells the chats as they are once all before them has left: a slow link gets fewer lists. */
  tellChats(list: (form: PeerChatForm) => readonly PeerChat[]): void {
    if (this.#isListDue) return;
    this.#isListDue = true;
    this.channel.whenClear(() => {
      this.#isListDue = false;
      if (!this.#rights.allows(this.channel, 'chats.list')) return;
      this.tell({ type: 'chats', chats: list(this.listing) });
    });
  }

  /** Of the files that this very session brought, each goes with one message. */
  assertGiven(attachments: readonly string[]): void {
    if (attachments.some(id => !this.uploads.files.has(id))) throw new RemoteError('forbidden');
  }

  end(): void {
    this.uploads.close();
    this.feed.follow(null);
    this.ports.switch(false);
  }

  #tryToTell(event: unknown): boolean {
    try {
      this.channel.event(event);
      return true;
    } catch {
      return false;
    }
  }
}
