/** The channels to driven computers: one for each, opened when it is needed. */
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import { InFlight } from '../../../../shared/single-flight.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { newChannelId, openChannel } from '../channel/open-channel.ts';
import type { ControllerOptions } from './controller-options.ts';
import { PeerSession } from './peer-session.ts';

const HANDSHAKE_MS = 15_000;

/** What a user can act on; any other failure to open means that nobody answers. */
const OPENING_FAILURES: Readonly<Record<string, string>> = {
  'remote-control-channel-offline': 'remote-control-peer-offline',
  'remote-control-channel-version': 'remote-control-peer-version',
};

export interface SessionListener {
  /** A new channel is open: the other computer knows nothing of what earlier ones asked for. */
  readonly opened: (deviceId: string) => void;
  readonly event: (deviceId: string, value: unknown) => void;
  readonly request: (deviceId: string, method: string, parameters: unknown) => Promise<unknown>;
  readonly closed: (deviceId: string, reason: string) => void;
}

type Options = Pick<ControllerOptions, 'peer' | 'ownStatic' | 'outlet'>;

export class PeerSessions {
  readonly #options: Options;
  readonly #listener: SessionListener;
  readonly #sessions = new Map<string, PeerSession>();
  readonly #connecting = new InFlight<PeerSession>();
  #isClosed = false;

  constructor(options: Options, listener: SessionListener) {
    this.#options = options;
    this.#listener = listener;
  }

  /** The open session of the computer, or a new one. */
  async session(deviceId: string): Promise<PeerSession> {
    if (this.#isClosed) throw new RemoteError('remote-control-channel-closed');
    return this.current(deviceId) ?? this.#connecting.run(deviceId, () => this.#connect(deviceId));
  }

  /** The session that is open already. */
  current(deviceId: string): PeerSession | undefined {
    return this.#connecting.pending(deviceId) ? undefined : this.#sessions.get(deviceId);
  }

  /** False for a frame of a channel that was not opened from here. */
  frame(deviceId: string, channelId: string, frame: Uint8Array): boolean {
    const session = this.#sessions.get(deviceId);
    if (session?.channel.id !== channelId) return false;
    session.answer(frame);
    return true;
  }

  undeliverable(deviceId: string, channelId: string): void {
    const channel = this.#sessions.get(deviceId)?.channel;
    if (channel?.id === channelId) channel.close('offline', false);
  }

  /** No device: all of them. */
  closePeer(deviceId?: string): void {
    const closing = deviceId === undefined ? [...this.#sessions.keys()] : [deviceId];
    for (const id of closing) {
      this.#connecting.forget(id);
      this.#sessions.get(id)?.channel.close('closed', false);
    }
  }

  close(): void {
    this.#isClosed = true;
    this.closePeer();
  }

  async #connect(deviceId: string): Promise<PeerSession> {
    const { peer, ownStatic, outlet } = this.#options;
    const end = peer(deviceId);
    if (!end) throw new RemoteError('remote-control-peer-unknown');
    const id = newChannelId();
    const session = new PeerSession(
      openChannel({
        id,
        peer: deviceId,
        outlet: outlet(deviceId, id),
        staticSeed: ownStatic(),
        peerStatic: end.staticKey,
        prologue: end.prologue,
      }),
    );
    this.#attach(deviceId, session);
    const { channel } = session;
    const timer = setTimeout(() => channel.close('timeout', false), HANDSHAKE_MS).unref();
    try {
      await channel.opened;
    } catch (cause) {
      const code = OPENING_FAILURES[messageOf(cause)] ?? 'remote-control-peer-unreachable';
      throw new RemoteError(code, { cause });
    } finally {
      clearTimeout(timer);
    }
    this.#listener.opened(deviceId);
    return session;
  }

  #attach(deviceId: string, session: PeerSession): void {
    const { event, request, closed } = this.#listener;
    this.#sessions.set(deviceId, session);
    session.channel.handlers = {
      event: value => event(deviceId, value),
      request: (method, parameters) => request(deviceId, method, parameters),
      closed: reason => {
        if (this.#sessions.get(deviceId) !== session) return;
        this.#sessions.delete(deviceId);
        closed(deviceId, reason);
      },
    };
  }
}
