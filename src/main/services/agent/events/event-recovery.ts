/** Finds what happened in the engine while its event stream was down. */
import { messageOf } from '../../../../shared/unknown-values.ts';
import { listRuntimeRequests } from '../../opencode/runtime/runtime-requests.ts';
import { ENGINE_REQUEST_TIMEOUT_MS } from '../agent-context.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import { isSessionAtWork } from '../sessions/engine-session.ts';
import type { EventPumpServices } from './agent-events.ts';

/** Runs beside the new stream: a request that both bring is shown once. */
export async function recoverMissed(
  env: RunningEnvironment,
  services: EventPumpServices,
): Promise<void> {
  await recoverRequests(env, services, 'question');
  await recoverRequests(env, services, 'permission');
  for (const chatId of services.context.chatToSession.keys()) {
    await recoverTurn(env, services, chatId);
  }
}

async function recoverRequests(
  env: RunningEnvironment,
  { context, events }: EventPumpServices,
  kind: 'question' | 'permission',
): Promise<void> {
  for (const directory of new Set(env.dirs.values())) {
    if (!context.isCurrent(env)) return;
    const requests = await context.quiet(
      `recovering ${kind}s`,
      listRuntimeRequests(env.runtime, kind, directory, ENGINE_REQUEST_TIMEOUT_MS),
    );
    if (!context.isCurrent(env) || !Array.isArray(requests)) continue;
    for (const properties of requests) {
      try {
        events.handle({ type: `${kind}.asked`, properties });
      } catch (error) {
        const reason = messageOf(error);
        context.options.log(`recovery skipped a malformed pending ${kind}: ${reason}`);
      }
    }
  }
}

/** Reads what the chat's agent did meanwhile. A turn that ended unseen would keep its chat busy forever. */
async function recoverTurn(
  env: RunningEnvironment,
  { context, sessions, events }: EventPumpServices,
  chatId: string,
): Promise<void> {
  const session = context.sessionOf(chatId);
  const directory = env.dirs.get(chatId);
  if (!session || directory === undefined || !isFollowed()) return;
  const { sid, state } = session;
  // Whatever it awaited may have begun unseen.
  state.awaitsTurn = false;
  await context.quiet(`recovery reload of ${chatId}`, sessions.reloadSession(chatId, sid));
  if (!isFollowed()) return;
  const isAtWork = await context.quiet(
    `session status of ${chatId}`,
    isSessionAtWork({ env, sessionID: sid, directory }),
  );
  if (isAtWork !== false || !isFollowed() || context.sessions.get(sid) !== state) return;
  events.handle({ type: 'session.idle', properties: { sessionID: sid } });

  /**
   * Also when the chat was stopped and its turn has not been seen to end. One whose message is still on
   * its way into the engine has no turn there yet.
   */
  function isFollowed(): boolean {
    const isAtWork = context.isChatBusy(chatId) || context.sessionOf(chatId)?.state.busy === true;
    return context.isCurrent(env) && isAtWork && !context.sending.has(chatId);
  }
}
