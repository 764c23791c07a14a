import type { IncomingMessage } from 'node:http';
import { Refusal } from './refusal.ts';

const UPLOAD_TIMEOUT_MS = 5 * 60_000;

export const TOO_LARGE = new Refusal(413, 'Request too large');

/** The most that the request's body can take; what sends no length may send anything. */
export function announcedSize({ headers }: IncomingMessage, limit: number): number {
  const length = headers['content-length'];
  if (length !== undefined) return Number(length);
  return headers['transfer-encoding'] === undefined ? 0 : limit;
}

/** Collects the whole body. Whatever ends it early, the connection stays open for an answer. */
export async function receiveBody(
  request: IncomingMessage,
  limit: number,
  signal: AbortSignal,
): Promise<Buffer> {
  signal.throwIfAborted();
  // One piece of memory, however small the pieces arrive; what isn't filled is never really taken.
  const body = Buffer.allocUnsafe(limit);
  let size = 0;
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  const take = (chunk: Buffer) => {
    if (size + chunk.length > limit) reject(TOO_LARGE);
    else size += chunk.copy(body, size);
  };
  const giveUp = () => reject(signal.reason);
  const timer = setTimeout(() => reject(new Refusal(408)), UPLOAD_TIMEOUT_MS);
  signal.addEventListener('abort', giveUp);
  request.on('data', take).on('end', resolve);
  try {
    await promise;
    return body.subarray(0, size);
  } finally {
    // The request lives as long as its answer: the body must not.
    request.off('data', take).off('end', resolve);
    signal.removeEventListener('abort', giveUp);
    clearTimeout(timer);
  }
}
