/** Stops the agent of a chat, or one of its subagents. */
import type { AgentContext } from '../agent-context.ts';
import { rootOf } from '../agent-context.ts';
import { abortSession } from '../sessions/engine-session.ts';
import type { SessionState } from '../sessions/session-state.ts';
import type { TurnServices } from './turn-services.ts';

export async function stopTurn(
  { context, prompt, approvals }: TurnServices,
  chatId: string,
  note: string,
  keepActive: boolean,
): Promise<void> {
  approvals.cancelHostApprovals(chatId, note);
  const session = context.sessionOf(chatId);
  const { env } = context;
  if (!env || !session) {
    if (!context.isChatBusy(chatId)) return;
    context.cancelled.add(chatId);
    context.patchChat(chatId, { status: 'stopped' });
    return;
  }
  const { sid, state } = session;
  const mark = context.stopMark(chatId);
  const takeBack = markStopped([state, ...busySubagents(context, chatId)]);
  context.cancelled.add(chatId);
  try {
    const directory = await prompt.directoryOf(env, chatId, false);
    if (context.isCurrent(env)) await abortSession({ env, sessionID: sid, directory });
  } catch (error) {
    if (context.isCurrent(env, mark)) {
      takeBack();
      context.cancelled.delete(chatId);
    }
    // An engine that is gone has stopped too.
    if (context.isCurrent(env)) throw error;
  }
  if (context.isCurrent(env)) {
    state.slots.clear();
    await approvals.dropQuestions(sid, state, null);
  }
  // With its environment the turn has ended already, unless it was on its way into a new one.
  const isOver = !context.isCurrent(env) && !context.isChatBusy(chatId);
  if (!keepActive && !isOver) context.patchChat(chatId, { status: 'stopped' });
}

/** The agent that delegated to the subagent hears that it failed, and goes on. */
export async function stopSubagent(
  { context, prompt, approvals, sessions }: TurnServices,
  sessionID: string,
  state: SessionState,
): Promise<void> {
  const { env } = context;
  if (!env) return;
  const takeBack = markStopped([state]);
  try {
    const directory = await prompt.directoryOf(env, state.chatId);
    if (!context.isCurrent(env)) return;
    await abortSession({ env, sessionID, directory });
  } catch (error) {
    if (context.isCurrent(env) && context.sessions.get(sessionID) === state) takeBack();
    throw error;
  }
  if (!context.isCurrent(env)) return;
  sessions.rebuild(sessionID);
  const root = rootOf(context, sessionID);
  if (root) await approvals.dropQuestions(root.sid, root.state, new Set([sessionID]));
}

/** The session that does what the user wants stopped: a subagent's, or the one that runs the step. */
export function sessionOfActivity(
  { sessions }: AgentContext,
  chatId: string,
  activityId: string,
): readonly [string, SessionState] | undefined {
  const own = [...sessions].filter(([, state]) => state.chatId === chatId);
  return (
    own.find(([id, { parent }]) => id === activityId && parent !== null) ??
    own.findLast(([, { parts }]) =>
      [...parts.values()].flat().some(({ id, type }) => id === activityId && type === 'tool'),
    )
  );
}

function busySubagents({ sessions }: AgentContext, chatId: string): readonly SessionState[] {
  return [...sessions.values()].filter(
    state => state.chatId === chatId && state.parent !== null && state.busy,
  );
}

/** Gives the way back. */
function markStopped(states: readonly SessionState[]): () => void {
  const before = states.map(state => [state, state.stopped] as const);
  for (const state of states) state.stopped = true;
  return () => {
    for (const [state, stopped] of before) state.stopped = stopped;
  };
}
