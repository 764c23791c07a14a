/**
 * The handshake of two devices: Noise IK with X25519, ChaCha20-Poly1305 and SHA-256. The initiator
 * knows the responder's key beforehand; the responder learns the initiator's from the first message.
 */
import type { CipherState } from './cipher-state.ts';
import { KEY_LENGTH, newSeed, xDh, xPublic } from './key-agreement.ts';
import { SymmetricState } from './symmetric-state.ts';

const SEALED_KEY_LENGTH = 48;
const SEALED_NOTHING_LENGTH = 16;
const MESSAGE_1_MIN = KEY_LENGTH + SEALED_KEY_LENGTH + SEALED_NOTHING_LENGTH;
const MESSAGE_2_MIN = KEY_LENGTH + SEALED_NOTHING_LENGTH;
const NOISE_MAX = 65_535;
const NOTHING = new Uint8Array();

/** Names the protocol and its version on every device. */
const PROLOGUE_LABEL = 'tarn-verdal-remote-control-2';

/** What a finished handshake leaves. */
export interface NoiseTransport {
  readonly send: CipherState;
  readonly receive: CipherState;
  readonly hash: Uint8Array;
  readonly remoteStatic: Uint8Array;
}

/** Binds a handshake to its two devices: sides that see them differently can't open a word. */
export function channelPrologue(hostId: string, controllerId: string): Uint8Array {
  return Buffer.from([PROLOGUE_LABEL, hostId, controllerId].join('\n'));
}

/** Serves one handshake: first `writeMessage1`, then `readMessage2`. */
export class NoiseInitiator {
  readonly #state = new SymmetricState();
  readonly #staticSeed: Uint8Array;
  readonly #remoteStatic: Uint8Array;
  readonly #ephemeralSeed: Uint8Array;

  constructor(
    staticSeed: Uint8Array,
    remoteStatic: Uint8Array,
    prologue: Uint8Array,
    ephemeralSeed: Uint8Array = newSeed(),
  ) {
    this.#staticSeed = staticSeed;
    this.#remoteStatic = remoteStatic;
    this.#ephemeralSeed = ephemeralSeed;
    this.#state.mixHash(prologue);
    this.#state.mixHash(remoteStatic);
  }

  writeMessage1(payload: Uint8Array = NOTHING): Uint8Array {
    const state = this.#state;
    const ephemeral = xPublic(this.#ephemeralSeed);
    state.mixHash(ephemeral);
    state.mixKey(xDh(this.#ephemeralSeed, this.#remoteStatic));
    const sealedStatic = state.encryptAndHash(xPublic(this.#staticSeed));
    state.mixKey(xDh(this.#staticSeed, this.#remoteStatic));
    return Buffer.concat([ephemeral, sealedStatic, state.encryptAndHash(payload)]);
  }

  readMessage2(message: Uint8Array): { transport: NoiseTransport; payload: Uint8Array } {
    assertLength(message, MESSAGE_2_MIN);
    const state = this.#state;
    const ephemeral = message.subarray(0, KEY_LENGTH);
    state.mixHash(ephemeral);
    state.mixKey(xDh(this.#ephemeralSeed, ephemeral));
    state.mixKey(xDh(this.#staticSeed, ephemeral));
    const payload = state.decryptAndHash(message.subarray(KEY_LENGTH));
    const [send, receive] = state.split();
    const transport = { send, receive, hash: state.hash, remoteStatic: this.#remoteStatic };
    return { transport, payload };
  }
}

interface RemoteKeys {
  readonly ephemeral: Uint8Array;
  readonly static: Uint8Array;
}

/** Serves one handshake: first `readMessage1`, then `writeMessage2`. */
export class NoiseResponder {
  readonly #state = new SymmetricState();
  readonly #staticSeed: Uint8Array;
  readonly #ephemeralSeed: Uint8Array;
  /** The initiator's, once its message was opened. */
  #remote: RemoteKeys | undefined;

  constructor(staticSeed: Uint8Array, prologue: Uint8Array, ephemeralSeed: Uint8Array = newSeed()) {
    this.#staticSeed = staticSeed;
    this.#ephemeralSeed = ephemeralSeed;
    this.#state.mixHash(prologue);
    this.#state.mixHash(xPublic(staticSeed));
  }

  /** Whoever calls decides whether that static key may go on. */
  readMessage1(message: Uint8Array): { remoteStatic: Uint8Array; payload: Uint8Array } {
    assertLength(message, MESSAGE_1_MIN);
    const state = this.#state;
    const payloadStart = KEY_LENGTH + SEALED_KEY_LENGTH;
    const ephemeral = message.subarray(0, KEY_LENGTH);
    state.mixHash(ephemeral);
    state.mixKey(xDh(this.#staticSeed, ephemeral));
    const remoteStatic = state.decryptAndHash(message.subarray(KEY_LENGTH, payloadStart));
    state.mixKey(xDh(this.#staticSeed, remoteStatic));
    const payload = state.decryptAndHash(message.subarray(payloadStart));
    this.#remote = { ephemeral, static: remoteStatic };
    return { remoteStatic, payload };
  }

  writeMessage2(payload: Uint8Array = NOTHING): { message: Uint8Array; transport: NoiseTransport } {
    const remote = this.#remote;
    if (!remote) throw new Error('remote-control-handshake-invalid');
    const state = this.#state;
    const ephemeral = xPublic(this.#ephemeralSeed);
    state.mixHash(ephemeral);
    state.mixKey(xDh(this.#ephemeralSeed, remote.ephemeral));
    state.mixKey(xDh(this.#ephemeralSeed, remote.static));
    const message = Buffer.concat([ephemeral, state.encryptAndHash(payload)]);
    const [receive, send] = state.split();
    const transport = { send, receive, hash: state.hash, remoteStatic: remote.static };
    return { message, transport };
  }
}

function assertLength({ length }: Uint8Array, minimum: number): void {
  if (length < minimum || length > NOISE_MAX) throw new Error('remote-control-handshake-invalid');
}
