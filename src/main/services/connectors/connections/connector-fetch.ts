import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';

/** Far more than any model could read. */
const MESSAGE_BYTES_MAX = 64 * 1024 ** 2;
/** The ends of an event, in every spelling. */
const EVENT_ENDS = ['\n\n', '\n\r\n', '\r\r'];

/** A service that doesn't stop talking would take all memory, and with it the application. */
export function fetchBounded(fetch: FetchLike): FetchLike {
  return async (url, init) => {
    const answer = await fetch(url, init);
    if (!answer.body) return answer;
    const isEvents = /^text\/event-stream/i.test(answer.headers.get('content-type') ?? '');
    return new Response(answer.body.pipeThrough(boundedMessages(isEvents)), answer);
  };
}

/** A stream of events has no end, so there each event is measured. */
function boundedMessages(isEvents: boolean): TransformStream<Uint8Array, Uint8Array> {
  let size = 0;
  return new TransformStream({
    transform(chunk, controller) {
      const text = Buffer.from(chunk.buffer, chunk.byteOffset, chunk.length);
      const end = isEvents ? Math.max(...EVENT_ENDS.map(mark => text.lastIndexOf(mark))) : -1;
      size = end < 0 ? size + chunk.length : chunk.length - end;
      if (size > MESSAGE_BYTES_MAX) throw new VerdalError('connector-server-failed');
      controller.enqueue(chunk);
    },
  });
}

/** Its requests end with the connection. */
export function fetchUntil(signal: AbortSignal, fetch: FetchLike): FetchLike {
  return (url, init) =>
    fetch(url, {
      ...init,
      signal: AbortSignal.any([signal, ...(init?.signal ? [init.signal] : [])]),
    });
}

/** For requests that carry the user's key: nobody else than the connector itself ever gets it. */
export function fetchOnlyFrom(endpoint: URL, fetch: FetchLike): FetchLike {
  return async (url, init) => {
    if (new URL(url).origin !== endpoint.origin) {
      throw new VerdalError('connector-redirect-origin-mismatch');
    }
    return fetch(url, { ...init, redirect: 'error' });
  };
}
