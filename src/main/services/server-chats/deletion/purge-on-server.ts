/** Removes the session of a chat from its server, and the environment in which only it has worked. */
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { isMissing, replyTo } from '../engine-answers.ts';
import type { RemoteBinding } from '../journal-records.ts';
import {
  endEnvironment,
  endResumeDestination,
  environmentIn,
  followGeneration,
} from '../lifecycle/environments.ts';
import { SessionDeletedError } from '../lifecycle/resume-environment.ts';
import type { DeletionServices } from './deletion-services.ts';

/** Fails unless the server has confirmed everything. Done already, it is no failure. */
export async function purgeOnServer(services: DeletionServices, chatId: string): Promise<void> {
  const { authority, lifecycle, stopBound, outbox, connections, log } = services;
  const endCopy = () =>
    endResumeDestination(services, authority.binding(chatId)).catch(error =>
      log(`remote: ${chatId}: resumed environment not stopped on purge: ${messageOf(error)}`),
    );
  if (!(await followEnvironment(services, chatId))) return endCopy();
  try {
    await lifecycle.resumeEnvironment(chatId);
  } catch (error) {
    if (!(error instanceof SessionDeletedError)) throw error;
    // An earlier attempt got that far: only the copy that was made to find out is left.
    await endResumeDestination(services, authority.binding(chatId));
    return;
  }
  const { binding, client } = await authority.context(chatId);
  await stopBound(chatId).catch(error =>
    log(`remote: ${chatId}: not stopped before its deletion: ${messageOf(error)}`),
  );
  const { connectionId, environmentId, generation, sessionId: sessionID, directory } = binding;
  if (environmentId !== null) await outbox.clear(chatId);
  const reply = await replyTo(client.v2.session.delete({ sessionID, directory }));
  if (reply.error !== undefined && !isMissing(reply)) {
    throw new VerdalError('remote-delete-not-confirmed', undefined, { cause: reply.error });
  }
  if (environmentId !== null && !isShared(services, binding)) {
    await endEnvironment(connections, connectionId, { id: environmentId, generation });
  }
  await endCopy();
}

/** False when the server has cleared the environment away, and the session with it. */
async function followEnvironment(
  { state, authority, connections }: DeletionServices,
  chatId: string,
): Promise<boolean> {
  const binding = authority.binding(chatId);
  const { connectionId, environmentId } = binding;
  if (environmentId === null) return true;
  const environment = await environmentIn(connections, connectionId, environmentId);
  authority.assertCurrent(binding);
  if (environment) followGeneration(state, authority.chat(chatId), environment);
  return environment !== undefined;
}

function isShared({ state }: DeletionServices, binding: RemoteBinding): boolean {
  return [...state.bindings.values()].some(
    ({ chatId, connectionId, environmentId }) =>
      chatId !== binding.chatId &&
      connectionId === binding.connectionId &&
      environmentId === binding.environmentId,
  );
}
