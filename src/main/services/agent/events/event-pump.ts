/** Follows what an environment's engine reports, for as long as the environment runs. */

import { setTimeout as wait } from 'node:timers/promises';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import type { EngineEvent, EventPumpServices } from './agent-events.ts';
import { EventRecovery } from './event-recovery.ts';

/** The last one holds for all that follow. A stream that brought something starts them anew. */
const RECONNECT_DELAYS_MS = [1000, 2000, 5000, 15_000] as const;
const TRACED_CHARS = 3000;

/** What a stream brings without anything having happened. */
const CONNECTED = 'server.connected';
const HEARTBEAT = 'server.heartbeat';

/** Completes when the environment ends; never fails. Started once the environment is published. */
export async function pumpEvents(
  env: RunningEnvironment,
  services: EventPumpServices,
): Promise<void> {
  const { context } = services;
  const { signal } = env.eventsAbort;
  const isOver = () => signal.aborted || !context.isCurrent(env);
  const recovery = new EventRecovery(env, services);
  let empty = 0;
  for (let isFirst = true; !isOver(); isFirst = false) {
    const delivered = await followStream(env, services, recovery, isFirst);
    if (isOver()) return;
    if (delivered) empty = 0;
    const delay = RECONNECT_DELAYS_MS[empty] ?? RECONNECT_DELAYS_MS[3];
    empty += 1;
    context.options.log(`event stream reconnecting in ${delay}ms`);
    await wait(delay, undefined, { signal, ref: false }).catch(() => {});
  }
}

/** Tells whether anything was reported before the stream ended. */
async function followStream(
  env: RunningEnvironment,
  services: EventPumpServices,
  recovery: EventRecovery,
  isFirst: boolean,
): Promise<boolean> {
  const { context, events } = services;
  const { log, traceEvents } = context.options;
  const { signal } = env.eventsAbort;
  const onSseError = (error: unknown) => {
    if (!signal.aborted) log(`event stream ended: ${messageOf(error)}`);
  };
  let delivered = false;
  try {
    const { stream } = await env.runtime.client.global.event({
      signal,
      onSseError,
      // The client would go on trying without a word to us.
      sseMaxRetryAttempts: 1,
    });
    for await (const item of stream) {
      if (!context.isCurrent(env)) break;
      const event: EngineEvent | undefined = item?.payload;
      if (!event) continue;
      if (event.type === CONNECTED && !isFirst) {
        void context.quiet('event stream recovery failed', recovery.recoverMissed());
      }
      if (event.type === CONNECTED || event.type === HEARTBEAT) continue;
      delivered = true;
      recovery.heard(event);
      if (traceEvents) log(traceOf(event));
      try {
        events.handle(event);
      } catch (error) {
        log(`event ${event.type} ignored: ${messageOf(error)}`);
      }
    }
  } catch (error) {
    onSseError(error);
  }
  return delivered;
}

function traceOf({ type, properties }: EngineEvent): string {
  return `event ${type} ${JSON.stringify(properties ?? null).slice(0, TRACED_CHARS)}`;
}
