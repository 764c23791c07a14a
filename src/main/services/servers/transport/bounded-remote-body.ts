import { Transform, type TransformCallback } from 'node:stream';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';

const HIGH_WATER_MARK = 64 * 1024;
const EVENT_LINE_BYTES_MAX = 512 * 1024;
/** Of all lines together: whoever reads events keeps one whole. */
const EVENT_BYTES_MAX = 1024 * 1024;
const LINE_FEED = 10;
const CARRIAGE_RETURN = 13;

/**
 * Passes a server's answer on, and fails once it is longer than it may be. A stream of events has no
 * end, so there each event is measured.
 */
export class BoundedRemoteBody extends Transform {
  readonly #measure: (chunk: Buffer) => boolean;
  readonly #tooLarge: string;

  constructor(sse: boolean, maxBytes: number, tooLarge = 'remote-response-too-large') {
    super({ highWaterMark: HIGH_WATER_MARK });
    this.#measure = sse ? eventsFit() : totalFits(maxBytes);
    this.#tooLarge = sse ? 'remote-event-too-large' : tooLarge;
  }

  override _transform(chunk: Buffer, _: BufferEncoding, done: TransformCallback): void {
    if (this.#measure(chunk)) done(null, chunk);
    else done(new VerdalError(this.#tooLarge));
  }
}

function totalFits(maxBytes: number): (chunk: Buffer) => boolean {
  let total = 0;
  return chunk => {
    total += chunk.length;
    return total <= maxBytes;
  };
}

/** An empty line ends an event. */
function eventsFit(): (chunk: Buffer) => boolean {
  let line = 0;
  let event = 0;
  let last = LINE_FEED;
  const add = (bytes: number) => {
    line += bytes;
    event += bytes;
    return line <= EVENT_LINE_BYTES_MAX && event <= EVENT_BYTES_MAX;
  };
  return chunk => {
    let start = 0;
    for (let end = chunk.indexOf(LINE_FEED); end >= 0; end = chunk.indexOf(LINE_FEED, start)) {
      if (!add(end - start)) return false;
      if (end > 0) last = chunk[end - 1] ?? last;
      if (line === 0 || (line === 1 && last === CARRIAGE_RETURN)) event = 0;
      line = 0;
      start = end + 1;
    }
    last = chunk.at(-1) ?? last;
    return add(chunk.length - start);
  };
}
