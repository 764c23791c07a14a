/** Stops what the agent of a chat does on its server, and all that would let it go on. */
import { portErrorCode, VerdalError } from '../../../../domain/ports/port-errors.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { type RequestDesk, rejectStopped } from '../../opencode/runtime/stopped-requests.ts';
import type { ServerChatContext } from '../agent-authority.ts';
import { answered, type EngineReply, replyTo } from '../engine-answers.ts';
import { type RemoteBinding, STOPPED_BEFORE, unsentPrompt } from '../journal-records.ts';
import { endResumeDestination, isWorking } from '../lifecycle/environments.ts';
import type { TurnServices } from './turn-services.ts';

const NOT_STOPPED = 'remote-stop-not-confirmed';

export async function stopBound(services: TurnServices, chatId: string): Promise<void> {
  const { state, authority, outbox, observation, patch, refreshAfterMutation } = services;
  const waiting = state.waitingPrompts.get(chatId);
  if (waiting && waiting.failed === undefined) {
    // It is never sent, but nobody else has the user's words.
    state.waitingPrompts.set(chatId, unsentPrompt(waiting, STOPPED_BEFORE));
    state.save();
  }
  // Before anything waits: what the user decides about the queue from now on comes after this.
  const order = outbox.reserveControl(chatId);
  const binding = authority.binding(chatId);
  authority.ready(binding.connectionId);
  await endResumeDestination(services, binding);
  if (binding.environmentId !== null && !(await pauseQueue(services, binding, order))) {
    settle();
    observation.unwatch(chatId);
    patch(chatId, { status: 'stopped' });
    return;
  }

  const context = await authority.context(chatId);
  await abort(context, context.binding.sessionId);
  await Promise.all([freeProject(services, context), rejectRequests(services, context)]);
  settle();
  patch(chatId, { status: 'stopped' });
  await refreshAfterMutation(chatId, true);

  function settle(): void {
    state.delivery.delete(chatId);
    state.projectLeases.delete(chatId);
    state.save();
  }
}

/** One subagent of the chat; the agent that waits for it hears that it failed, and goes on. */
export async function stopActivity(
  { authority, snapshots }: TurnServices,
  chatId: string,
  activityId: string,
): Promise<void> {
  const context = await authority.context(chatId);
  const subagents = await snapshots.subagents(chatId);
  if (!subagents.some(({ id }) => id === activityId)) {
    throw new VerdalError('remote-activity-requires-turn-stop');
  }
  authority.assertCurrent(context.binding);
  await abort(context, activityId);
}

async function abort({ client, binding }: ServerChatContext, sessionID: string): Promise<void> {
  const { directory } = binding;
  await answered(client.v2.session.abort({ sessionID, directory }), NOT_STOPPED);
}

/** Nothing that still waits is sent. False when the environment has ended, and the turn with it. */
async function pauseQueue(
  { connections, outbox }: TurnServices,
  { chatId, connectionId, environmentId, generation }: RemoteBinding,
  order: number,
): Promise<boolean> {
  // Both at once: the user waits for this.
  const pausing = outbox.pause(chatId, true, order);
  pausing.catch(() => {});
  const environment = await connections.environment(connectionId, environmentId ?? '');
  if (environment.generation !== generation) {
    throw new VerdalError('remote-environment-generation-changed');
  }
  try {
    await pausing;
  } catch (error) {
    // The user has decided about the queue since; the turn is to stop all the same.
    if (portErrorCode(error) !== 'remote-outbox-control-superseded') throw error;
  }
  return isWorking(environment);
}

/** Lets other tasks into the project. The server does so too, once it sees that the turn has ended. */
async function freeProject(
  { projectFiles, log }: TurnServices,
  { binding }: ServerChatContext,
): Promise<void> {
  const { chatId, connectionId, directory, sessionId, environmentId } = binding;
  if (!projectFiles || environmentId !== null) return;
  try {
    const { owner } = await projectFiles.status(connectionId, directory);
    if (owner?.sessionId === sessionId) await projectFiles.release(connectionId, owner, true);
  } catch (error) {
    log(`remote: ${chatId}: project not released after a stop: ${messageOf(error)}`);
  }
}

/** Else the chat would wait for answers for ever. */
async function rejectRequests(
  { requests, snapshots, log }: TurnServices,
  { chat, binding, client }: ServerChatContext,
): Promise<void> {
  const { v2 } = client;
  const { sessionId, directory } = binding;
  let subagents: Promise<ReadonlySet<string>> | undefined;
  const isOurs = async (id: string) => {
    if (id === sessionId) return true;
    subagents ??= snapshots
      .children(chat.id, true)
      .then(sessions => new Set(sessions.map(session => session.id)));
    return (await subagents).has(id);
  };
  const desk: RequestDesk = {
    async list(kind) {
      const listed: PromiseLike<EngineReply<unknown>> = v2[kind].list({ directory });
      return (await replyTo(listed)).data;
    },
    reject(kind, requestID) {
      const rejected: PromiseLike<EngineReply<unknown>> =
        kind === 'question'
          ? v2.question.reject({ requestID, directory })
          : v2.permission.reply({ requestID, directory, reply: 'reject' });
      return replyTo(rejected);
    },
  };
  try {
    await rejectStopped(
      desk,
      requests.askedBy(() => true),
      isOurs,
    );
  } catch (error) {
    log(`remote: ${chat.id}: requests of a stopped turn: ${messageOf(error)}`);
  }
}
