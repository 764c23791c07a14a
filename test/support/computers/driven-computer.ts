/**
 * A computer that is driven over a real channel. What it answers a test writes; the way to it can be
 * cut, before a request arrives or before its answer does.
 */
import type { PeerMethod } from '../../../src/domain/computers/peer-methods.ts';
import type { PeerEvent } from '../../../src/domain/computers/peer-views.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { newSeed, xPublic } from '../../../src/main/services/computers/channel/key-agreement.ts';
import { acceptChannel } from '../../../src/main/services/computers/channel/open-channel.ts';
import type {
  ChannelOutlet,
  SecureChannel,
} from '../../../src/main/services/computers/channel/secure-channel.ts';
import type { ControllerOptions } from '../../../src/main/services/computers/controller/controller-options.ts';
import { RemoteControlController } from '../../../src/main/services/computers/controller/remote-control-controller.ts';

type Answer = (parameters: Readonly<Record<string, unknown>>) => unknown;

interface HeardRequest {
  readonly method: string;
  readonly parameters: Readonly<Record<string, unknown>>;
}

const PROLOGUE = new TextEncoder().encode('between the two');

const HOST_INFO = {
  name: 'Other',
  platform: 'linux',
  version: '0.2.0',
  level: 'drive',
  desktop_actions: true,
  strict_limits: true,
  structured_errors: true,
  atomic_chat_start: true,
};

export class DrivenComputer {
  readonly id: string;
  readonly requests: HeardRequest[] = [];
  readonly answers: Partial<Record<PeerMethod, Answer>> = {
    'host.info': () => HOST_INFO,
    'chats.list': () => ({ chats: [] }),
    'decisions.list': () => ({ open: [] }),
    'chat.messages': () => ({ messages: [], truncated: false }),
    'receipt.status': () => ({ state: 'not-found' }),
  };
  /** "silent": it gets every frame and answers none. */
  reach: 'online' | 'offline' | 'silent' = 'online';
  channel: SecureChannel | undefined;
  readonly #seed = newSeed();
  readonly #channels = new Map<string, SecureChannel>();

  constructor(id: string) {
    this.id = id;
  }

  get staticKey(): Uint8Array {
    return xPublic(this.#seed);
  }

  /** The parameters of every request for the method. */
  asked(method: PeerMethod): readonly HeardRequest['parameters'][] {
    return this.requests.filter(each => each.method === method).map(({ parameters }) => parameters);
  }

  /** The relay brings a frame of the channel; `outlet` leads back. */
  deliver(channelId: string, frame: Uint8Array, outlet: ChannelOutlet): void {
    const open = this.#channels.get(channelId);
    if (open) {
      open.receive(frame);
      return;
    }
    const accepted = acceptChannel({
      id: channelId,
      peer: 'controller',
      outlet,
      staticSeed: this.#seed,
      prologue: PROLOGUE,
      firstFrame: frame,
      accepts: () => true,
    });
    if (!accepted) return;
    this.#channels.set(channelId, accepted);
    this.channel = accepted;
    accepted.handlers.request = (method, parameters) => this.#answer(method, parameters);
  }

  #answer(method: string, parameters: unknown): unknown {
    const request = { method, parameters: parameters as HeardRequest['parameters'] };
    this.requests.push(request);
    return this.answers[method as PeerMethod]?.(request.parameters) ?? {};
  }
}

/** A controller, and the relay between it and the computers that it drives. */
export class Controlling {
  readonly events: PeerEvent[] = [];
  readonly controller: RemoteControlController;
  isConnected = true;
  readonly #computers: ReadonlyMap<string, DrivenComputer>;

  constructor(computers: readonly DrivenComputer[], options: Partial<ControllerOptions> = {}) {
    this.#computers = new Map(computers.map(computer => [computer.id, computer]));
    const seed = newSeed();
    this.controller = new RemoteControlController({
      peer: id => {
        const staticKey = this.#computers.get(id)?.staticKey;
        return staticKey ? { staticKey, prologue: PROLOGUE } : null;
      },
      ownStatic: () => seed,
      outlet: (deviceId, channelId) => this.#wayTo(deviceId, channelId),
      emit: event => this.events.push(event),
      connected: () => this.isConnected,
      readSettings: value => value as TaskSettings,
      shell: async () => null,
      ...options,
    });
  }

  told<Type extends PeerEvent['type']>(type: Type): readonly (PeerEvent & { type: Type })[] {
    return this.events.filter((event): event is PeerEvent & { type: Type } => event.type === type);
  }

  #wayTo(deviceId: string, channelId: string): ChannelOutlet {
    const back: ChannelOutlet = {
      write: frame => {
        queueMicrotask(() => this.controller.frame(deviceId, channelId, frame));
      },
      whenClear: act => act(),
    };
    const write = (frame: Uint8Array) => {
      if (!this.isConnected) throw new Error('remote-control-relay-offline');
      queueMicrotask(() => {
        const computer = this.#computers.get(deviceId);
        if (computer?.reach === 'online') computer.deliver(channelId, frame, back);
        else if (computer?.reach === 'offline') this.controller.undeliverable(deviceId, channelId);
      });
    };
    return { write, whenClear: act => act() };
  }
}
