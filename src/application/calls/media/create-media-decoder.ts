import { VerdalError } from '../../../domain/ports/port-errors.ts';
import type { DecodingReply, DecodingRequest } from './decoding-worker.ts';
import type { MediaDecoder } from './media-decoder.ts';

/** Decodes whatever the browser can play, each file in a worker: the page has other things to do. */
export function mediaDecoder(): MediaDecoder {
  return {
    async decode(file, chunkBytes, signal) {
      const decoding = new Decoding(signal);
      const reply = await decoding.ask({ file, chunkBytes });
      if (!('durationSec' in reply)) throw unreadable(reply);
      return { durationSec: reply.durationSec, chunks: chunksOf(decoding) };
    },
  };
}

/** The next chunk is made while the one before is being used. */
async function* chunksOf(decoding: Decoding): AsyncGenerator<Uint8Array> {
  let next = decoding.ask('next-chunk');
  for (;;) {
    const reply = await next;
    if (!('chunk' in reply)) throw unreadable(reply);
    if (!reply.chunk) return;
    next = decoding.ask('next-chunk');
    yield reply.chunk;
  }
}

function unreadable(reply: DecodingReply): VerdalError {
  const cause = 'failure' in reply ? reply.failure : undefined;
  return new VerdalError('import-decode', undefined, { cause });
}

class Decoding {
  readonly #worker = new Worker(new URL('./decoding-worker.ts', import.meta.url), {
    type: 'module',
  });
  readonly #signal: AbortSignal;
  #answer: (reply: DecodingReply) => void = () => {};

  constructor(signal: AbortSignal) {
    this.#signal = signal;
    this.#worker.addEventListener('message', ({ data }) => this.#answer(data));
    this.#worker.addEventListener('error', ({ message }) => this.#answer({ failure: message }));
    signal.addEventListener('abort', () => this.#end(), { once: true });
  }

  /** One request after another. */
  ask(request: DecodingRequest): Promise<DecodingReply> {
    const { promise, resolve } = Promise.withResolvers<DecodingReply>();
    this.#answer = resolve;
    if (this.#signal.aborted) this.#end();
    else this.#worker.postMessage(request);
    return promise;
  }

  #end(): void {
    this.#worker.terminate();
    this.#answer({ chunk: null });
  }
}
