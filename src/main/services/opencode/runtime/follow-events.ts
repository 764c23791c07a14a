/** Follows an engine's events for as long as they are wanted: whenever their stream ends, it is opened anew. */
import { setTimeout as wait } from 'node:timers/promises';

const RECONNECT_DELAYS_MS = [1000, 2000, 5000, 15_000] as const;

/** How long to wait for a stream that has failed so many times in a row. */
export function reconnectDelay(failures: number): number {
  return RECONNECT_DELAYS_MS[failures] ?? 15_000;
}

/** What the engine's client needs to know of a stream. */
interface StreamOptions {
  readonly signal: AbortSignal;
  readonly onSseError: (error: unknown) => void;
  /** The client would go on trying without a word to us. */
  readonly sseMaxRetryAttempts: 1;
}

export interface EventSource<Event> {
  /** Ends the stream and the pauses. */
  readonly signal: AbortSignal;
  isOver(): boolean;
  open(options: StreamOptions): Promise<{ readonly stream: AsyncIterable<Event> }>;
  /**
   * Tells whether the event shows that the stream works: the next one is opened soon then, and at once
   * after the last event, with which the engine itself ends a stream.
   */
  take(event: Event): boolean | 'last';
  ended?(error: unknown): void;
  pausing?(delayMs: number): void;
}

/** Completes when it is over; never fails. `failures` are those that came before. */
export async function followEvents<Event>(
  source: EventSource<Event>,
  failures: number,
): Promise<void> {
  const { signal } = source;
  let count = failures;
  while (!source.isOver()) {
    const end = await followStream(source);
    if (source.isOver()) return;
    count = end ? 0 : count + 1;
    if (end === 'last') continue;
    const delay = reconnectDelay(count);
    source.pausing?.(delay);
    await wait(delay, undefined, { signal, ref: false }).catch(() => {});
  }
}

async function followStream<Event>(source: EventSource<Event>): Promise<boolean | 'last'> {
  const { signal } = source;
  const onSseError = (error: unknown) => {
    if (!signal.aborted) source.ended?.(error);
  };
  let works = false;
  try {
    const { stream } = await source.open({ signal, onSseError, sseMaxRetryAttempts: 1 });
    for await (const event of stream) {
      if (source.isOver()) break;
      const taken = source.take(event);
      if (taken === 'last') return taken;
      if (taken) works = true;
    }
  } catch (error) {
    onSseError(error);
  }
  return works;
}
