/** Bodies of HTTP messages: streamed without being held in memory, or collected up to a limit. */
import type { OutgoingHttpHeaders, ServerResponse } from 'node:http';
import type { Readable } from 'node:stream';

const HIGH_WATER_MARK = 64 * 1024;

/**
 * Turns a stream of events into one that is pulled. The source pauses while nobody takes its bytes,
 * and one that closes before its end is a failure: a cut file never passes for a whole one.
 */
export function webBody(
  source: Readable,
  highWaterMark = HIGH_WATER_MARK,
): ReadableStream<Uint8Array<ArrayBuffer>> {
  let open = true;
  return new ReadableStream<Uint8Array<ArrayBuffer>>(
    {
      start(controller) {
        const finish = (end: () => void) => {
          if (!open) return;
          open = false;
          end();
        };
        source.on('data', (chunk: Uint8Array<ArrayBuffer> | string) => {
          if (!open) return;
          controller.enqueue(typeof chunk === 'string' ? new TextEncoder().encode(chunk) : chunk);
          if ((controller.desiredSize ?? 1) <= 0) source.pause();
        });
        source.on('end', () => finish(() => controller.close()));
        source.on('error', error => finish(() => controller.error(error)));
        source.on('close', () => finish(() => controller.error(new Error('stream-closed-early'))));
      },
      pull() {
        if (open && source.isPaused()) source.resume();
      },
      cancel() {
        open = false;
        source.destroy();
      },
    },
    new ByteLengthQueuingStrategy({ highWaterMark }),
  );
}

export class BodyTooLarge extends Error {
  constructor() {
    super('body-too-large');
  }
}

/** Collects the chunks of a body, and refuses the one that would exceed the limit. */
export class BodyAccumulator {
  readonly maxBytes: number;
  readonly chunks: Buffer[] = [];
  bytes = 0;

  constructor(maxBytes: number) {
    this.maxBytes = maxBytes;
  }

  push(chunk: Uint8Array | string): void {
    const length = Buffer.byteLength(chunk);
    if (this.bytes + length > this.maxBytes) throw new BodyTooLarge();
    this.chunks.push(Buffer.from(chunk));
    this.bytes += length;
  }

  finish(): Buffer<ArrayBuffer> {
    return Buffer.concat(this.chunks, this.bytes);
  }
}

/** Fails with `BodyTooLarge` above the limit; whatever fails, the connection is not left half-read. */
export async function collectResponseBody(
  response: Response,
  maxBytes: number,
): Promise<Buffer<ArrayBuffer>> {
  const body = new BodyAccumulator(maxBytes);
  const reader = response.body?.getReader();
  if (!reader) return body.finish();
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return body.finish();
      body.push(value);
    }
  } catch (error) {
    await reader.cancel(error).catch(cancelError => {
      if (cancelError === error) return;
      const message = 'response body read and cancellation failed';
      throw new AggregateError([error, cancelError], message, { cause: cancelError });
    });
    throw error;
  } finally {
    reader.releaseLock();
  }
}

const JSON_HEADERS = { 'content-type': 'application/json', 'cache-control': 'no-store' };

export function writeJson(
  response: ServerResponse,
  status: number,
  value: unknown,
  headers: OutgoingHttpHeaders = JSON_HEADERS,
  withLength = false,
): void {
  const text = JSON.stringify(value);
  const length = withLength ? { 'content-length': Buffer.byteLength(text) } : {};
  response.writeHead(status, { ...headers, ...length }).end(text);
}
