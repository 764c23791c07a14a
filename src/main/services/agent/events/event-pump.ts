/** Follows what an environment's engine reports, for as long as the environment runs. */

import { messageOf } from '../../../../shared/unknown-values.ts';
import { type EventSource, followEvents } from '../../opencode/runtime/follow-events.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import type { EngineEvent, EventPumpServices } from './agent-events.ts';
import { EventRecovery } from './event-recovery.ts';

const TRACED_CHARS = 3000;

/** What a stream brings without anything having happened. */
const CONNECTED = 'server.connected';
const HEARTBEAT = 'server.heartbeat';

/** Completes when the environment ends; never fails. Started once the environment is published. */
export function pumpEvents(env: RunningEnvironment, services: EventPumpServices): Promise<void> {
  const { context, events } = services;
  const { log, traceEvents } = context.options;
  const recovery = new EventRecovery(env, services);
  let isFirst = true;
  const source: EventSource<{ readonly payload?: EngineEvent } | undefined> = {
    signal: env.eventsAbort.signal,
    isOver: () => env.eventsAbort.signal.aborted || !context.isCurrent(env),
    open: options => env.runtime.client.global.event(options),
    take(item) {
      const event = item?.payload;
      if (!event) return false;
      if (event.type === CONNECTED && !isFirst) {
        void context.quiet('event stream recovery failed', recovery.recoverMissed());
      }
      if (event.type === CONNECTED || event.type === HEARTBEAT) return false;
      recovery.heard(event);
      if (traceEvents) log(traceOf(event));
      try {
        events.handle(event);
      } catch (error) {
        log(`event ${event.type} ignored: ${messageOf(error)}`);
      }
      return true;
    },
    ended: error => log(`event stream ended: ${messageOf(error)}`),
    pausing(delay) {
      isFirst = false;
      log(`event stream reconnecting in ${delay}ms`);
    },
  };
  // The engine has only just begun: its first failure says little.
  return followEvents(source, -1);
}

function traceOf({ type, properties }: EngineEvent): string {
  return `event ${type} ${JSON.stringify(properties ?? null).slice(0, TRACED_CHARS)}`;
}
