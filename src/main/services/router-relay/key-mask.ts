/**
 * Keeps the user's key out of what the router answers. A router may repeat it in an error, and an
 * engine keeps errors in its log and its database.
 */
import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http';
import { pipeline, type Readable, Transform, type TransformCallback } from 'node:stream';
import { createBrotliDecompress, createUnzip, createZstdDecompress } from 'node:zlib';
import { ownValue } from '../../../shared/unknown-values.ts';
import { redact } from '../log/secrets.ts';
import { relayedHeaders } from './relay-headers.ts';

const MASK = '***';
/** One character for each byte: a piece may end in the midst of a letter, and must stay as it is. */
const BYTES = 'latin1';

const UNPACKERS: Readonly<Record<string, () => Transform>> = {
  gzip: createUnzip,
  'x-gzip': createUnzip,
  deflate: createUnzip,
  br: createBrotliDecompress,
  zstd: createZstdDecompress,
};

export interface MaskedAnswer {
  readonly headers: OutgoingHttpHeaders;
  /** Never compressed. Fails when the answer does. */
  readonly body: Readable;
}

/**
 * For answers of every status: a stream that began well tells of an error in its midst. Null when the
 * answer is compressed in a way that can't be looked into.
 */
export function maskedAnswer(answer: IncomingMessage, key: string): MaskedAnswer | null {
  const { 'content-encoding': encoding = '', ...headers } = answer.headers;
  const packing = encoding.toLowerCase();
  // The relay asks for plain answers, but a server on the way may compress them all the same.
  const unpacker = ownValue(UNPACKERS, packing);
  if (!unpacker && packing !== '' && packing !== 'identity') return null;
  const body = new KeyMask(key);
  // Whoever reads the body hears of a failure.
  pipeline([answer, ...(unpacker ? [unpacker()] : []), body], () => {});
  return { headers: maskedHeaders(relayedHeaders(headers), key), body };
}

function maskedHeaders(headers: OutgoingHttpHeaders, key: string): OutgoingHttpHeaders {
  const mask = (value: unknown) => redact(String(value), [key]);
  return Object.fromEntries(
    Object.entries(headers).map(([name, value]) => [
      name,
      Array.isArray(value) ? value.map(mask) : mask(value),
    ]),
  );
}

/** Masks this key alone: what only looks like one may be part of a file that the model writes. */
class KeyMask extends Transform {
  readonly #key: string;
  /** The end of what has come, while it may be the beginning of the key. No event of a stream ends so. */
  #held = '';

  constructor(key: string) {
    super();
    this.#key = key;
  }

  override _transform(piece: Buffer, _: BufferEncoding, done: TransformCallback): void {
    const text = (this.#held + piece.toString(BYTES)).replaceAll(this.#key, MASK);
    const end = this.#beginningIn(text);
    this.#held = text.slice(end);
    done(null, Buffer.from(text.slice(0, end), BYTES));
  }

  override _flush(done: TransformCallback): void {
    done(null, Buffer.from(this.#held, BYTES));
  }

  #beginningIn(text: string): number {
    let at = Math.max(0, text.length - this.#key.length + 1);
    while (at < text.length && !this.#key.startsWith(text.slice(at))) at += 1;
    return at;
  }
}
