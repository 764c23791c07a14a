/** What a stopped turn has asked for, here and in the engine. */
import type { EnginePermission } from '../../opencode/engine-records.ts';
import { listRuntimeRequests } from '../../opencode/runtime/runtime-requests.ts';
import { type RequestDesk, rejectStopped } from '../../opencode/runtime/stopped-requests.ts';
import { ENGINE_REQUEST_TIMEOUT_MS } from '../agent-context.ts';
import type { SessionState } from '../sessions/session-state.ts';
import type { ApprovalServices } from './approval-services.ts';
import { rejectQuestion, replyToPermission } from './engine-replies.ts';
import { hasStopped } from './live-decision.ts';

/** The sessions that were stopped; null for the whole chat. */
export type StoppedSessions = ReadonlySet<string> | null;

/** Gives those that were open. */
export function dropPermissions(
  root: SessionState,
  sessions: StoppedSessions,
): readonly EnginePermission[] {
  const dropped = [...root.pending.values()].filter(
    ({ sessionID }) => sessions?.has(sessionID) ?? true,
  );
  for (const { id } of dropped) {
    root.pending.delete(id);
    const card = root.permissions.get(id);
    if (card?.part.decision === null) card.part = { ...card.part, decision: 'reject' };
  }
  return dropped;
}

/** The engine goes on waiting for answers to a stopped turn, also during the next one. */
export async function rejectStoppedRequests(
  { context, directories }: ApprovalServices,
  rootId: string,
  root: SessionState,
  sessions: StoppedSessions,
  known: readonly EnginePermission[],
): Promise<void> {
  const { env } = context;
  if (!env) return;
  const { runtime } = env;
  const isStopped = (sessionID: string) =>
    context.isCurrent(env) &&
    hasStopped(context, root, { sessionID }) &&
    (sessions?.has(sessionID) ?? context.rootIdOf(sessionID) === rootId);
  const reject = async () => {
    const directory = await directories.directoryOf(env, root.chatId);
    const desk: RequestDesk = {
      list: kind => listRuntimeRequests(runtime, kind, directory, ENGINE_REQUEST_TIMEOUT_MS),
      reject: (kind, id) =>
        kind === 'question'
          ? rejectQuestion(runtime, directory, id)
          : replyToPermission(runtime, directory, id, { decision: 'reject', note: '' }),
    };
    await rejectStopped(desk, known, isStopped);
  };
  await context.quiet('requests of a stopped turn', reject());
}
