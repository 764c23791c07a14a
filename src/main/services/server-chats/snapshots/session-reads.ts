/** Reads what the engine of a server knows of its sessions. */
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { isRecord, ownValue } from '../../../../shared/unknown-values.ts';
import type { RemoteClients } from '../../servers/connections/remote-clients.ts';
import { HISTORY_ROWS_MAX } from '../../servers/session-history/history-records.ts';
import type { ServerSessionState } from '../chat-status.ts';
import { type EngineReply, replyTo } from '../engine-answers.ts';

export type SnapshotEndpoint =
  'history' | 'status' | 'question' | 'permission' | 'children' | 'session';

export class RemoteSnapshotReadError extends VerdalError {
  readonly endpoint: SnapshotEndpoint;
  /** Null when nobody answered. */
  readonly status: number | null;

  constructor(endpoint: SnapshotEndpoint, status: number | null, cause?: unknown) {
    super('remote-session-refresh-failed', undefined, { cause });
    this.endpoint = endpoint;
    this.status = status;
  }
}

export async function snapshotRead<Data>(
  endpoint: SnapshotEndpoint,
  call: PromiseLike<EngineReply<Data>>,
): Promise<Data> {
  const { data, error, response } = await replyTo(call);
  if (error === undefined && data !== undefined) return data;
  throw new RemoteSnapshotReadError(endpoint, response?.status ?? null, error);
}

/** The newest messages of the session, unchecked. */
export function readMessages(
  { v2 }: Pick<RemoteClients, 'v2'>,
  directory: string,
  sessionID: string,
): PromiseLike<EngineReply<unknown>> {
  return v2.session.messages({ sessionID, directory, limit: HISTORY_ROWS_MAX });
}

const sessionState = z.object({ type: z.enum(['idle', 'busy', 'retry']) });

/** By session; one that isn't named does nothing. */
export type SessionStates = (sessionId: string) => ServerSessionState;

export async function readStates(
  { v2 }: Pick<RemoteClients, 'v2'>,
  directory: string,
): Promise<SessionStates> {
  const states: unknown = await snapshotRead('status', v2.session.status({ directory }));
  if (!isRecord(states)) throw new RemoteSnapshotReadError('status', null);
  return sessionId => {
    const state = ownValue(states, sessionId);
    if (state === undefined) return 'idle';
    const { data, error } = sessionState.safeParse(state);
    if (data) return data.type;
    throw new RemoteSnapshotReadError('status', null, error);
  };
}
