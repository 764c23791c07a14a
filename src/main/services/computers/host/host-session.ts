/** One computer that watches or drives this one, for as long as its channel stands. */
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import type { SecureChannel } from '../channel/secure-channel.ts';
import { FollowedFeed } from './followed-feed.ts';
import type { HostRights } from './host-rights.ts';
import { PeerUploads, type UploadRoom } from './peer-uploads.ts';
import { PortEventFeed } from './port-event-feed.ts';

export class HostSession {
  readonly channel: SecureChannel;
  readonly uploads: PeerUploads;
  readonly feed: FollowedFeed;
  readonly ports: PortEventFeed;
  /** How it last asked for the chats; those that it is told unasked come in the same form. */
  listing = { servers: false, titleLabels: false };

  constructor(channel: SecureChannel, rights: HostRights, room: UploadRoom) {
    this.channel = channel;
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
  tell(event: { readonly type: string; readonly chat_id?: string }): void {
    if (this.#tryToTell(event) || event.chat_id === undefined) return;
    this.#tryToTell({ type: 'stale', chat_id: event.chat_id });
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
