/** What several modules ask of one session of the engine. */
import { z } from 'zod';
import { ENGINE_REQUEST_TIMEOUT_MS } from '../agent-context.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';

export interface EngineSession {
  readonly env: RunningEnvironment;
  readonly sessionID: string;
  /** The chat's folder, as the engine sees it. */
  readonly directory: string;
}

/** Sessions that do nothing are not among them. */
const statuses = z.record(z.string(), z.looseObject({ type: z.enum(['idle', 'busy', 'retry']) }));

/** Whether a turn runs in the session. Fails when the engine doesn't tell. */
export async function isSessionAtWork(session: EngineSession): Promise<boolean> {
  const { env, sessionID, directory } = session;
  const { data } = await env.runtime.client.session.status(
    { directory },
    { signal: AbortSignal.timeout(ENGINE_REQUEST_TIMEOUT_MS), throwOnError: true },
  );
  const status = statuses.parse(data)[sessionID];
  return status !== undefined && status.type !== 'idle';
}

/** Under way, by the sessions' ids. */
const aborts = new WeakMap<RunningEnvironment, Map<string, Promise<void>>>();

/** Stops what the session does. */
export async function abortSession(session: EngineSession): Promise<void> {
  const { env, sessionID } = session;
  const pending = aborts.get(env) ?? new Map<string, Promise<void>>();
  aborts.set(env, pending);
  const abort = requestAbort(session);
  pending.set(sessionID, abort);
  try {
    await abort;
  } finally {
    if (pending.get(sessionID) === abort) pending.delete(sessionID);
  }
}

/** The engine never answers what reaches a session while that is being aborted. */
export async function whenAborted({ env, sessionID }: EngineSession): Promise<void> {
  await aborts
    .get(env)
    ?.get(sessionID)
    ?.catch(() => {});
}

async function requestAbort({ env, sessionID, directory }: EngineSession): Promise<void> {
  const { error } = await env.runtime.client.session.abort(
    { sessionID, directory },
    { signal: AbortSignal.timeout(ENGINE_REQUEST_TIMEOUT_MS) },
  );
  if (error) throw new Error('session.abort failed', { cause: error });
}
