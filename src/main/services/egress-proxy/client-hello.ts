/** Reads which server a TLS client asks for, out of the first bytes that it sends. */

const RECORD_HANDSHAKE = 22;
const MAJOR_VERSION = 3;
const HANDSHAKE_CLIENT_HELLO = 1;
const HANDSHAKE_HEADER_BYTES = 4;
const EXTENSION_SERVER_NAME = 0;
const NAME_TYPE_HOST_NAME = 0;
const RECORD_HEADER_BYTES = 5;
const MAX_RECORD_BYTES = 16_384;
const MAX_CLIENT_HELLO_BYTES = 65_536;
const MAX_CLIENT_HELLO_RECORDS = 8;
const VERSION_AND_RANDOM_BYTES = 2 + 32;

export type ClientHelloScan =
  /** A good beginning: ask again with at least so many bytes. */
  | { readonly kind: 'need-more'; readonly atLeast: number }
  | { readonly kind: 'not-tls' }
  | { readonly kind: 'invalid' }
  /** As the client wrote the name; null when it names none. */
  | { readonly kind: 'client-hello'; readonly serverName: string | null };

const INVALID = { kind: 'invalid' } as const;

/** Takes everything that the client has sent so far. */
export function scanClientHello(bytes: Buffer): ClientHelloScan {
  if (bytes.length === 0) return { kind: 'need-more', atLeast: 1 };
  if (bytes[0] !== RECORD_HANDSHAKE) return { kind: 'not-tls' };
  const fragments: Buffer[] = [];
  for (let offset = 0; fragments.length < MAX_CLIENT_HELLO_RECORDS; ) {
    const begin = offset + RECORD_HEADER_BYTES;
    if (bytes.length < begin) return { kind: 'need-more', atLeast: begin };
    const length = bytes.readUInt16BE(offset + 3);
    const end = begin + length;
    const isHandshake = bytes[offset] === RECORD_HANDSHAKE && bytes[offset + 1] === MAJOR_VERSION;
    const fits = length > 0 && length <= MAX_RECORD_BYTES && end <= MAX_CLIENT_HELLO_BYTES;
    if (!isHandshake || !fits) return INVALID;
    if (bytes.length < end) return { kind: 'need-more', atLeast: end };
    fragments.push(bytes.subarray(begin, end));
    offset = end;
    const hello = readHandshake(Buffer.concat(fragments));
    if (hello) return hello;
  }
  return INVALID;
}

/** Null when the message goes on in another record. */
function readHandshake(bytes: Buffer): ClientHelloScan | null {
  if (bytes.length < HANDSHAKE_HEADER_BYTES) return null;
  const size = HANDSHAKE_HEADER_BYTES + bytes.readUIntBE(1, 3);
  if (bytes[0] !== HANDSHAKE_CLIENT_HELLO || size > MAX_CLIENT_HELLO_BYTES) return INVALID;
  return bytes.length < size ? null : readClientHello(bytes.subarray(HANDSHAKE_HEADER_BYTES, size));
}

function readClientHello(body: Buffer): ClientHelloScan {
  const reader = new Reader(body);
  const sessionId = reader.skip(VERSION_AND_RANDOM_BYTES) && reader.vector(1);
  const ciphersAndCompression = sessionId && reader.vector(2) && reader.vector(1);
  if (!ciphersAndCompression) return INVALID;
  if (reader.remaining === 0) return { kind: 'client-hello', serverName: null };
  const extensions = reader.vector(2);
  if (!extensions || reader.remaining > 0) return INVALID;
  return readExtensions(new Reader(extensions));
}

function readExtensions(reader: Reader): ClientHelloScan {
  let found: ClientHelloScan | null = null;
  while (reader.remaining > 0) {
    const type = reader.uint(2);
    const data = reader.vector(2);
    if (!data) return INVALID;
    if (type !== EXTENSION_SERVER_NAME) continue;
    // Of two names the server might take the one that wasn't checked.
    if (found) return INVALID;
    found = readServerName(data);
    if (found.kind === 'invalid') return found;
  }
  return found ?? { kind: 'client-hello', serverName: null };
}

function readServerName(data: Buffer): ClientHelloScan {
  const extension = new Reader(data);
  const list = extension.vector(2);
  if (!list || list.length === 0 || extension.remaining > 0) return INVALID;
  const reader = new Reader(list);
  let serverName: string | null = null;
  while (reader.remaining > 0) {
    const type = reader.uint(1);
    const name = reader.vector(2);
    if (!name) return INVALID;
    if (type !== NAME_TYPE_HOST_NAME) continue;
    if (serverName !== null || !/^[!-~]+$/.test(name.toString('latin1'))) return INVALID;
    serverName = name.toString('latin1');
  }
  return { kind: 'client-hello', serverName };
}

/** A cursor over bytes; what is not there gives null. */
class Reader {
  readonly #bytes: Buffer;
  #offset = 0;

  constructor(bytes: Buffer) {
    this.#bytes = bytes;
  }

  get remaining(): number {
    return this.#bytes.length - this.#offset;
  }

  skip(length: number): boolean {
    if (length > this.remaining) return false;
    this.#offset += length;
    return true;
  }

  uint(length: 1 | 2): number | null {
    return this.skip(length) ? this.#bytes.readUIntBE(this.#offset - length, length) : null;
  }

  /** Bytes behind their own length, which takes the given number of bytes. */
  vector(prefix: 1 | 2): Buffer | null {
    const length = this.uint(prefix);
    if (length === null || !this.skip(length)) return null;
    return this.#bytes.subarray(this.#offset - length, this.#offset);
  }
}
