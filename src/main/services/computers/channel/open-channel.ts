/** How a channel begins: the controller opens it, the host accepts it or says nothing at all. */
import { randomBytes } from 'node:crypto';
import { b64u } from './base64url.ts';
import { NoiseInitiator, NoiseResponder } from './noise.ts';
import { type ChannelOutlet, SecureChannel } from './secure-channel.ts';

const CHANNEL_ID_BYTES = 16;

export function newChannelId(): string {
  return b64u(randomBytes(CHANNEL_ID_BYTES));
}

interface ChannelEnds {
  readonly id: string;
  /** The device id of the other side. */
  readonly peer: string;
  readonly outlet: ChannelOutlet;
  readonly staticSeed: Uint8Array;
  readonly prologue: Uint8Array;
}

export interface OpeningChannel extends ChannelEnds {
  readonly peerStatic: Uint8Array;
}

export interface OpenedChannel {
  readonly channel: SecureChannel;
  /** Takes every frame that arrives on this channel. */
  readonly answer: (frame: Uint8Array) => void;
}

/** Sends the first message; the channel is usable when its `opened` completes. */
export function openChannel(opening: OpeningChannel): OpenedChannel {
  const { id, peer, outlet, staticSeed, peerStatic, prologue } = opening;
  const handshake = new NoiseInitiator(staticSeed, peerStatic, prologue);
  const channel = new SecureChannel(id, peer, outlet);
  orClose(channel, () => outlet.write(handshake.writeMessage1()));
  let isAnswered = false;
  const answer = (frame: Uint8Array) => {
    if (isAnswered) {
      channel.receive(frame);
      return;
    }
    isAnswered = true;
    try {
      channel.start(handshake.readMessage2(frame).transport);
    } catch {
      channel.close('handshake', false);
    }
  };
  return { channel, answer };
}

export interface AcceptedChannel extends ChannelEnds {
  readonly firstFrame: Uint8Array;
  readonly accepts: (remoteStatic: Uint8Array) => boolean;
}

/** Gives nothing, and sends nothing, to whoever can't prove a key that is accepted. */
export function acceptChannel(accepted: AcceptedChannel): SecureChannel | undefined {
  const { id, peer, outlet, staticSeed, prologue, firstFrame, accepts } = accepted;
  const handshake = new NoiseResponder(staticSeed, prologue);
  const remoteStatic = remoteStaticIn(handshake, firstFrame);
  if (!remoteStatic || !accepts(remoteStatic)) return undefined;
  const channel = new SecureChannel(id, peer, outlet);
  orClose(channel, () => {
    const { message, transport } = handshake.writeMessage2();
    outlet.write(message);
    channel.start(transport);
  });
  return channel;
}

function remoteStaticIn(handshake: NoiseResponder, message: Uint8Array): Uint8Array | undefined {
  try {
    return handshake.readMessage1(message).remoteStatic;
  } catch {
    return undefined;
  }
}

function orClose(channel: SecureChannel, step: () => void): void {
  try {
    step();
  } catch (error) {
    channel.close('handshake', false);
    throw error;
  }
}
