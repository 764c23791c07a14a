/** What a stopped turn has asked for, here and in the engine. */
import { z } from 'zod';
import type { EnginePermission } from '../../opencode/engine-records.ts';
import { listRuntimeRequests } from '../../opencode/runtime/runtime-requests.ts';
import { ENGINE_REQUEST_TIMEOUT_MS } from '../agent-context.ts';
import type { SessionState } from '../sessions/session-state.ts';
import type { ApprovalServices } from './approval-services.ts';
import { rejectQuestion, replyToPermission } from './engine-replies.ts';
import { hasStopped } from './live-decision.ts';

const listedRequest = z.looseObject({ id: z.string(), sessionID: z.string() });
const listedRequests = z.array(listedRequest).catch([]);

type ListedRequest = z.infer<typeof listedRequest>;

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

/**
 * The engine goes on waiting for answers to a stopped turn, also during the next one. Refusing one
 * request of a session refuses all of them, so this ends as soon as the chat works again. Those that
 * we know go first: the engine may be unable to list any as long as one of them is open.
 */
export async function rejectStoppedRequests(
  { context, directories }: ApprovalServices,
  rootId: string,
  root: SessionState,
  sessions: StoppedSessions,
  known: readonly EnginePermission[],
): Promise<void> {
  const { env } = context;
  if (!env) return;
  const isStopped = (sessionID: string) =>
    context.isCurrent(env) &&
    hasStopped(context, root, { sessionID }) &&
    (sessions?.has(sessionID) ?? context.rootIdOf(sessionID) === rootId);
  const reject = async () => {
    const directory = await directories.directoryOf(env, root.chatId);
    const list = (kind: 'permission' | 'question') =>
      listRuntimeRequests(env.runtime, kind, directory, ENGINE_REQUEST_TIMEOUT_MS);
    const refuse = async (requests: readonly ListedRequest[]) => {
      for (const { id, sessionID } of requests) {
        if (!isStopped(sessionID)) continue;
        await replyToPermission(env.runtime, directory, id, { decision: 'reject', note: '' });
      }
    };
    await refuse(known);
    await refuse(listedRequests.parse(await list('permission')));
    for (const { id, sessionID } of listedRequests.parse(await list('question'))) {
      if (isStopped(sessionID)) await rejectQuestion(env.runtime, directory, id);
    }
  };
  await context.quiet('requests of a stopped turn', reject());
}
