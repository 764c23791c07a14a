/** What a controlling computer may do here. Every question reads the policy as it is at that moment. */
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { isListed } from '../../../../domain/chats/chat-rules.ts';
import { levelAllows, type PeerMethod } from '../../../../domain/computers/peer-methods.ts';
import {
  type PeerLevel,
  peerLevel,
  type RemoteControlPolicy,
} from '../../../../domain/computers/policy.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import { executionTargetOf } from '../../../../domain/tasks/task-settings.ts';
import type { SecureChannel } from '../channel/secure-channel.ts';

export interface HostRightsOptions {
  readonly policy: () => RemoteControlPolicy;
  /** A device that isn't on the account's list, or a browser: it approves only with a code. */
  readonly restricted: (deviceId: string) => boolean;
  readonly approvalCode: (code: string) => Promise<'ok' | 'invalid' | 'locked'>;
  readonly chat: (chatId: string) => ChatRecord | null;
}

export class HostRights {
  readonly #options: HostRightsOptions;

  constructor(options: HostRightsOptions) {
    this.#options = options;
  }

  /** Undefined for a blocked device. */
  level(deviceId: string): PeerLevel | undefined {
    return peerLevel(this.#options.policy(), deviceId);
  }

  allows({ closed, peer }: Pick<SecureChannel, 'closed' | 'peer'>, method: PeerMethod): boolean {
    const level = this.level(peer);
    return !closed && level !== undefined && levelAllows(level, method);
  }

  authorize(channel: Pick<SecureChannel, 'closed' | 'peer'>, method: PeerMethod): void {
    if (!this.allows(channel, method)) throw new RemoteError('forbidden');
  }

  isRestricted(deviceId: string): boolean {
    return this.#options.restricted(deviceId);
  }

  /** Whether the device may answer requests to act outside the sandbox. */
  approvesOutside(deviceId: string): boolean {
    const { webApprovals, desktopActions } = this.#options.policy();
    return this.isRestricted(deviceId) ? webApprovals : desktopActions;
  }

  /** Fails unless it is the next code of the owner's authenticator. */
  async checkCode(code: string | undefined): Promise<void> {
    if (code === undefined) throw new RemoteError('approval-code-required');
    const verdict = await this.#options.approvalCode(code);
    if (verdict !== 'ok') throw new RemoteError(`approval-code-${verdict}`);
  }

  /** The chats of servers are reached there, from any computer. */
  isHostable(chatId: string): boolean {
    const chat = this.#options.chat(chatId);
    return chat !== null && isListed(chat) && runsHere(chat);
  }

  assertLocalChat(chatId: string): void {
    const chat = this.#options.chat(chatId);
    if (!chat || !isListed(chat)) throw new RemoteError('unknown-chat');
    if (!runsHere(chat)) throw new RemoteError('remote-chat');
  }
}

function runsHere({ settings }: ChatRecord): boolean {
  return executionTargetOf(settings).kind === 'local';
}
