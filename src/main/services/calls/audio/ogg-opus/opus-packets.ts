/**
 * Two streams in one packet, as Ogg Opus has them: all but the last carry their own length
 * (RFC 6716, appendix B).
 */

interface OpusPacket {
  /** Up to the lengths of the frames. */
  readonly header: Uint8Array;
  readonly frames: readonly Uint8Array[];
  /** The frames tell their lengths one by one. */
  readonly isVariable: boolean;
  readonly padding: number;
  /** How many bytes it took. */
  readonly length: number;
}

function parsePacket(data: Uint8Array, isSelfDelimited: boolean): OpusPacket {
  let at = 0;
  const next = () => data[at++] ?? malformed();
  const nextLength = () => {
    const first = next();
    return first < 252 ? first : first + 4 * next();
  };

  const code = next() & 3;
  let count = code === 0 ? 1 : 2;
  let isVariable = code === 2;
  let padding = 0;
  if (code === 3) {
    const layout = next();
    count = layout & 0x3f;
    if (count === 0) malformed();
    isVariable = (layout & 0x80) !== 0;
    for (let more = (layout & 0x40) !== 0; more; ) {
      const bytes = next();
      more = bytes === 255;
      padding += more ? 254 : bytes;
    }
  }
  const header = data.subarray(0, at);

  const lengths: number[] = [];
  while (isVariable && lengths.length < count - 1) lengths.push(nextLength());
  const last = isSelfDelimited ? nextLength() : null;
  const rest = data.length - at - padding - lengths.reduce((sum, length) => sum + length, 0);
  const own = last ?? (isVariable ? rest : rest / count);
  if (!Number.isInteger(own) || own < 0) malformed();
  while (lengths.length < count) lengths.push(own);

  const frames = lengths.map(length => {
    at += length;
    return data.subarray(at - length, at);
  });
  at += padding;
  if (at > data.length) malformed();
  return { header, frames, isVariable, padding, length: at };
}

function selfDelimit(packet: Uint8Array): Uint8Array {
  return write(parsePacket(packet, false), true);
}

/** Joins the packets of two streams. */
export function packStreams(first: Uint8Array, second: Uint8Array): Uint8Array {
  return Buffer.concat([selfDelimit(first), second]);
}

export function unpackStreams(packet: Uint8Array): readonly [Uint8Array, Uint8Array] {
  const first = parsePacket(packet, true);
  return [write(first, false), packet.subarray(first.length)];
}

function write(
  { header, frames, isVariable, padding }: OpusPacket,
  isSelfDelimited: boolean,
): Uint8Array {
  const told = isVariable ? frames.slice(0, -1) : [];
  const last = frames.at(-1);
  if (isSelfDelimited && last) told.push(last);
  const lengths = told.flatMap(({ length }) => {
    if (length < 252) return [length];
    const first = 252 + (length % 4);
    return [first, (length - first) / 4];
  });
  return Buffer.concat([header, Uint8Array.from(lengths), ...frames, new Uint8Array(padding)]);
}

function malformed(): never {
  throw new Error('opus-packet');
}
