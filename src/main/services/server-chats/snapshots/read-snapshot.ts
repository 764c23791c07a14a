/** Reads what the engine of a server knows of a chat. */
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { HISTORY_ROWS_MAX } from '../../servers/session-history/history-records.ts';
import type { ServerChatContext } from '../agent-authority.ts';
import type { PendingRequests, PermissionRequest, QuestionRequest } from '../pending-requests.ts';
import type { SubagentTree } from '../sub-agents/subagent-sessions.ts';
import {
  RemoteSnapshotReadError,
  readMessages,
  readStates,
  type SessionStates,
  type SnapshotEndpoint,
  snapshotRead,
} from './session-reads.ts';

/** All that a refresh needs, unchecked where it doesn't say otherwise. */
export interface Snapshot {
  readonly history: unknown;
  readonly session: unknown;
  readonly stateOf: SessionStates;
  readonly tree: SubagentTree;
  readonly questions: readonly QuestionRequest[];
  readonly permissions: readonly PermissionRequest[];
}

/** Asks for everything at once. */
export async function readSnapshot(
  { binding, client }: ServerChatContext,
  requests: PendingRequests,
  tree: Promise<SubagentTree>,
): Promise<Snapshot> {
  const { sessionId: sessionID, directory } = binding;
  const sessions = tree.then(
    ({ sessions }) => new Set([sessionID, ...sessions.map(({ id }) => id)]),
  );
  // Whoever needs it hears of the failure from the tree itself.
  sessions.catch(() => {});
  const [history, session, stateOf, questions, permissions, read] = await Promise.all([
    snapshotRead('history', readMessages(client, directory, sessionID)),
    snapshotRead('session', client.v2.session.get({ sessionID, directory })),
    readStates(client, directory),
    asked('question', requests.questions(client, directory, sessions)),
    asked('permission', requests.permissions(client, directory, sessions)),
    tree,
  ]);
  if (!Array.isArray(history) || history.length > HISTORY_ROWS_MAX) {
    throw new VerdalError('remote-history-limit');
  }
  return { history, session, stateOf, questions, permissions, tree: read };
}

async function asked<Request>(
  endpoint: SnapshotEndpoint,
  requests: Promise<readonly Request[]>,
): Promise<readonly Request[]> {
  try {
    return await requests;
  } catch (error) {
    throw error instanceof RemoteSnapshotReadError
      ? error
      : new RemoteSnapshotReadError(endpoint, null, error);
  }
}
