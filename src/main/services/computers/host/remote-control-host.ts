/**
 * What this computer lets the account's other devices do: it answers their requests by the owner's
 * policy, writes down what they changed, and tells them what is new.
 */
import type { AgentEvent } from '../../../../domain/agent/agent-events.ts';
import { isPeerMethod } from '../../../../domain/computers/peer-methods.ts';
import { PEER_PORT_EXCLUDED_PORTS } from '../../../../domain/computers/peer-ports.ts';
import type { PeerChat } from '../../../../domain/computers/peer-views.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import type { StreamEvent } from '../../../../domain/ports/port-events.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { SecureChannel } from '../channel/secure-channel.ts';
import type { AuditLog } from './audit-log.ts';
import { changeMethods, isChangeMethod } from './change-methods.ts';
import { type AuditedRequest, auditEntry, auditedRequest, failureInside } from './host-audit.ts';
import type { HostContext, HostMethods } from './host-methods.ts';
import { HostReceipts, type ReceiptStore } from './host-receipts.ts';
import { parseHostRequest } from './host-requests.ts';
import { HostRights, type HostRightsOptions } from './host-rights.ts';
import { HostSession } from './host-session.ts';
import { listPeerChats, type PeerChatForm } from './peer-chat-list.ts';
import { peerDecisions } from './peer-decisions.ts';
import { UploadRoom } from './peer-uploads.ts';
import { portCalls } from './port-calls.ts';
import { PushTimer } from './push-timer.ts';
import { readingMethods } from './reading-methods.ts';
import { transferMethods } from './transfer-methods.ts';

const CHATS_DELAY_MS = 250;

export interface HostOptions
  extends Pick<HostContext, 'host' | 'info' | 'deviceName' | 'approvedFromWeb' | 'now'>,
    Omit<HostRightsOptions, 'chat'> {
  readonly receipts: ReceiptStore;
  readonly audit: Pick<AuditLog, 'add'>;
  readonly log: (line: string) => void;
}

export class RemoteControlHost {
  readonly #options: HostOptions;
  readonly #rights: HostRights;
  readonly #methods: HostMethods;
  readonly #sessions = new Set<HostSession>();
  readonly #chats: PushTimer;
  readonly #uploadRoom = new UploadRoom();
  /** The chats since they last changed, by the form in which they are told. */
  readonly #lists = new Map<string, readonly PeerChat[]>();
  /** The last list that was told, as JSON. */
  #decisions = '';

  constructor(options: HostOptions) {
    const { host, now, log } = options;
    this.#options = options;
    this.#rights = new HostRights({ ...options, chat: chatId => host.chat(chatId) });
    this.#chats = new PushTimer(
      CHATS_DELAY_MS,
      act => act(),
      () => this.#tellChats(),
    );
    const context: HostContext = {
      ...options,
      rights: this.#rights,
      receipts: new HostReceipts(options.receipts, now, log),
      chatsChanged: () => this.#chats.start(),
    };
    this.#methods = {
      ...readingMethods(context),
      ...transferMethods(context),
      ...changeMethods(context),
      'port.call': portCalls(context),
    };
  }

  /** Serves an accepted channel until it closes. */
  attach(channel: SecureChannel, onClosed: () => void): void {
    const session = new HostSession(channel, this.#rights, this.#uploadRoom);
    this.#sessions.add(session);
    channel.handlers = {
      request: (method, params) => this.#serve(session, method, params),
      closed: () => {
        session.end();
        this.#sessions.delete(session);
        onClosed();
      },
    };
  }

  /** Those with a session, each once. */
  get devices(): readonly string[] {
    return [...new Set([...this.#sessions].map(({ channel }) => channel.peer))];
  }

  /** Ends the sessions of one device, or of all; `notify` tells them why. */
  disconnect(deviceId?: string, reason = 'revoked', notify = true): void {
    for (const { channel } of [...this.#sessions]) {
      if (deviceId === undefined || channel.peer === deviceId) channel.close(reason, notify);
    }
  }

  onAgentEvent(event: AgentEvent): void {
    if (this.#sessions.size === 0) return;
    switch (event.type) {
      case 'chat.updated':
      case 'chats.reset':
      case 'chat.removed':
        this.#chats.start();
        break;
      case 'messages.reset':
        for (const { feed } of this.#followers(event.chatId)) feed.reset();
        break;
      case 'message.updated':
        for (const { feed } of this.#followers(event.chatId)) feed.update(event.message);
    }
  }

  onDecisions(): void {
    if (this.#sessions.size === 0) return;
    const open = peerDecisions(this.#options.host, this.#rights);
    const text = JSON.stringify(open);
    if (text === this.#decisions) return;
    this.#decisions = text;
    for (const session of this.#sessions) {
      const isAllowed = this.#rights.allows(session.channel, 'decisions.list');
      if (isAllowed) session.tell({ type: 'decisions', open });
    }
  }

  onPortEvent(event: StreamEvent): void {
    if (PEER_PORT_EXCLUDED_PORTS.has(event.port)) return;
    for (const { ports } of this.#sessions) ports.add(event);
  }

  #followers(chatId: string): readonly HostSession[] {
    return [...this.#sessions].filter(({ feed }) => feed.chatId === chatId);
  }

  /** Sessions that want the chats in the same form share one list. */
  #tellChats(): void {
    this.#lists.clear();
    for (const session of this.#sessions) session.tellChats(form => this.#listChats(form));
  }

  #listChats(form: PeerChatForm): readonly PeerChat[] {
    const key = JSON.stringify(form);
    const chats = this.#lists.get(key) ?? listPeerChats(this.#options.host, form);
    this.#lists.set(key, chats);
    return chats;
  }

  async #serve(session: HostSession, method: string, params: unknown): Promise<unknown> {
    const request = auditedRequest(method, params);
    try {
      const answer = await this.#answer(session, method, params);
      this.#audit(session, request, failureInside(method, answer));
      return answer;
    } catch (error) {
      const failure = this.#remoteErrorOf(method, error);
      this.#audit(session, request, failure.code);
      throw failure;
    }
  }

  async #answer(session: HostSession, method: string, params: unknown): Promise<unknown> {
    if (!isPeerMethod(method)) throw new RemoteError('forbidden');
    this.#rights.authorize(session.channel, method);
    // The parser of a method's name gives what the method of that name takes.
    const serve = this.#methods[method] as (session: HostSession, request: unknown) => unknown;
    const answer = await serve(session, parseHostRequest(method, params));
    // The owner may have taken the right meanwhile. What has been changed is told all the same.
    if (!isChangeMethod(method) && method !== 'port.call') {
      this.#rights.authorize(session.channel, method);
    }
    return answer;
  }

  /** The other side learns the code of what it may know, and of nothing else. */
  #remoteErrorOf(method: string, error: unknown): RemoteError {
    if (error instanceof RemoteError) return error;
    this.#options.log(`remote-control host: ${method} failed: ${messageOf(error)}`);
    return new RemoteError('internal');
  }

  #audit({ channel }: HostSession, request: AuditedRequest, code: string | null): void {
    if (code === null && !request.changes) return;
    const { audit, deviceName, now, log } = this.#options;
    const who = { at: now(), deviceId: channel.peer, deviceName: deviceName(channel.peer) };
    try {
      audit.add(auditEntry(request, who, code), request.kind);
    } catch (error) {
      log(`remote-control host: ${request.method} is not in the audit: ${messageOf(error)}`);
    }
  }
}
