/** What two devices say to one another once their channel is open, as JSON in chunks. */
import { z } from 'zod';

export const PROTOCOL_VERSION = 1;
/** The most of a message that one frame carries. */
export const CHUNK = 60_000;
/** In bytes of its text. */
const MESSAGE_MAX = 16 * 1024 * 1024;
const NAME_MAX = 64;

const requestId = z.int().min(1);
const name = z.string().max(NAME_MAX);
const anything = z.unknown().optional();

const channelMessage = z.discriminatedUnion('t', [
  z.strictObject({ t: z.literal('hello'), v: z.int() }),
  z.strictObject({ t: z.literal('bye'), e: name }),
  z.strictObject({ t: z.literal('req'), id: requestId, m: name, p: anything }),
  z.strictObject({
    t: z.literal('res'),
    id: requestId,
    ok: z.boolean(),
    r: anything,
    e: name.optional(),
  }),
  z.strictObject({ t: z.literal('ev'), e: anything }),
]);
export type ChannelMessage = z.infer<typeof channelMessage>;

export function byeFor(reason: string): ChannelMessage {
  return { t: 'bye', e: reason.slice(0, NAME_MAX) };
}

export function textOf(message: ChannelMessage): Uint8Array {
  const text = Buffer.from(JSON.stringify(message));
  if (text.length > MESSAGE_MAX) throw new Error('remote-control-message-too-large');
  return text;
}

/** What one frame carries of a text; the first byte tells whether it is the last of it. */
export function chunkAt(text: Uint8Array, start: number): Uint8Array {
  const end = start + CHUNK;
  return Buffer.concat([Uint8Array.of(end < text.length ? 0 : 1), text.subarray(start, end)]);
}

/** Joins chunks to messages; a failure's message is the reason for which the channel closes. */
export class ChunkReader {
  #pieces: Uint8Array[] = [];
  #size = 0;

  /** Undefined while more is to come. */
  add(chunk: Uint8Array): ChannelMessage | undefined {
    const [flag] = chunk;
    if (chunk.length < 2 || (flag !== 0 && flag !== 1)) throw new Error('frame');
    const piece = chunk.subarray(1);
    this.#size += piece.length;
    if (this.#size > MESSAGE_MAX) throw new Error('too-large');
    this.#pieces.push(piece);
    if (flag === 0) return undefined;
    const text = Buffer.concat(this.#pieces);
    this.clear();
    return messageIn(text);
  }

  clear(): void {
    this.#pieces = [];
    this.#size = 0;
  }
}

function messageIn(bytes: Uint8Array): ChannelMessage {
  try {
    const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes);
    return channelMessage.parse(JSON.parse(text));
  } catch (cause) {
    throw new Error('message', { cause });
  }
}
