/** One open conversation with a driven computer. */
import type { ZodType } from 'zod';
import type { PeerMethod } from '../../../../domain/computers/peer-methods.ts';
import { type HostInfo, hostInfoSchema } from '../../../../domain/computers/peer-views.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import { cutText } from '../../../../shared/plain-text.ts';
import { singleFlight } from '../../../../shared/single-flight.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { OpenedChannel } from '../channel/open-channel.ts';
import type { SecureChannel } from '../channel/secure-channel.ts';

const CODE_MAX = 64;

export class PeerSession {
  readonly channel: SecureChannel;
  /** Takes every frame of the channel. */
  readonly answer: OpenedChannel['answer'];
  /** What the other application can do, asked once. */
  readonly capabilities: () => Promise<HostInfo>;

  constructor({ channel, answer }: OpenedChannel) {
    this.channel = channel;
    this.answer = answer;
    this.capabilities = singleFlight(() => this.ask('host.info', {}, hostInfoSchema));
  }

  request(method: PeerMethod, parameters: unknown, timeoutMs?: number): Promise<unknown> {
    return this.channel.request(method, parameters, timeoutMs);
  }

  async ask<Reply>(
    method: PeerMethod,
    parameters: unknown,
    form: ZodType<Reply>,
    timeoutMs?: number,
  ): Promise<Reply> {
    const reply = form.safeParse(await this.request(method, parameters, timeoutMs));
    if (reply.success) return reply.data;
    throw new RemoteError('remote-control-reply-invalid', { cause: reply.error });
  }
}

/** The code under which a failure is kept and shown. */
export function failureCode(error: unknown): string {
  return cutText(messageOf(error), CODE_MAX);
}
