/** Brings a chat whose environment was stopped into a copy of it, where it can go on. */
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { RemoteEnvironment } from '../../../../domain/servers/environments.ts';
import { answered, isMissing, replyTo } from '../engine-answers.ts';
import type { RemoteBinding, ResumeIntent } from '../journal-records.ts';
import {
  cloudOptionsFor,
  endEnvironment,
  engineOf,
  isWorking,
  newRequestId,
  remoteTargetOf,
  requestedEnvironment,
  untilWorking,
} from './environments.ts';
import type { LifecycleServices } from './lifecycle-services.ts';

/** The copy is there, and the chat's session was deleted before it was made. */
export class SessionDeletedError extends VerdalError {
  constructor(cause: unknown) {
    super('remote-resume-session-not-restored', undefined, { cause });
  }
}

/** Ends when the engine of the chat can be asked. Nothing happens while it works. */
export async function resumeEnvironment(
  services: LifecycleServices,
  chatId: string,
): Promise<void> {
  const { state, connections, authority, observation, emit } = services;
  const epoch = authority.epoch(chatId);
  const binding = authority.binding(chatId);
  const { connectionId, environmentId, directory, sessionId } = binding;
  if (environmentId === null) return;
  const source = await connections.environment(connectionId, environmentId);
  authority.assertEpoch(chatId, epoch);
  authority.assertCurrent(binding);
  if (source.generation !== binding.generation) {
    throw new VerdalError('remote-environment-generation-changed');
  }
  if (isWorking(source)) return;
  if (source.status !== 'stopped') throw new VerdalError('remote-environment-recovery-required');

  const destination = await destinationFor(services, binding, source, () =>
    authority.assertEpoch(chatId, epoch),
  );
  const { id, generation } = destination;
  const { v2 } = await engineOf(services, binding, destination);
  const reply = await replyTo(v2.session.get({ sessionID: sessionId, directory }));
  if (isMissing(reply)) throw new SessionDeletedError(reply.error);
  const session = await answered(Promise.resolve(reply), 'remote-resume-session-not-restored');
  if (session.id !== sessionId || session.directory !== directory) {
    throw new VerdalError('remote-resume-session-scope-mismatch');
  }
  authority.assertCurrent(binding);
  if (authority.epoch(chatId) !== epoch) {
    await endEnvironment(connections, connectionId, destination).catch(() => {});
    throw new VerdalError('remote-operation-cancelled');
  }

  const before = authority.chat(chatId);
  const { settings } = before;
  const executionTarget = { ...remoteTargetOf(settings), environmentId: id };
  const isVerified = services.policyMatches(session.permission ?? [], settings);
  const chat = {
    ...before,
    status: 'idle',
    settings: { ...settings, executionTarget },
    remotePolicy: isVerified ? 'verified' : 'server',
  } as const;
  const requestId = state.resumeIntents.get(chatId)?.requestId;
  observation.unwatch(chatId);
  state.bindChat(
    chat,
    { ...binding, environmentId: id, generation },
    {
      kind: 'resume',
      key: chatId,
      finalize() {
        if (requestId !== undefined) connections.completeAllocation(connectionId, requestId);
      },
    },
  );
  emit({ type: 'chat.updated', chat });
  observation.watch(chatId);
}

/** A copy of the environment as it was when it was stopped. Whoever stops the chat also ends the copy. */
async function destinationFor(
  services: LifecycleServices,
  binding: RemoteBinding,
  source: RemoteEnvironment,
  assertWanted: () => void,
): Promise<RemoteEnvironment> {
  const { state, connections, authority } = services;
  const { chatId, connectionId, directory } = binding;
  const { settings } = authority.chat(chatId);
  const { projectId } = remoteTargetOf(settings);
  if (projectId === undefined) throw new VerdalError('remote-resume-project-required');
  const keep = (intent: ResumeIntent) => {
    state.resumeIntents.set(chatId, intent);
    state.save();
  };
  const renew = () =>
    keep({
      connectionId,
      requestId: newRequestId('resume_'),
      sourceEnvironmentId: source.id,
    });
  const known = state.resumeIntents.get(chatId);
  if (!known) renew();
  else if (known.sourceEnvironmentId !== source.id) {
    throw new VerdalError('remote-resume-binding-conflict');
  }
  const intent = () => {
    const current = state.resumeIntents.get(chatId);
    if (!current) throw new VerdalError('remote-operation-cancelled');
    return current;
  };

  const found = await requestedEnvironment(services, {
    connectionId,
    current: () => ({
      requestId: intent().requestId,
      environmentId: intent().destinationId,
    }),
    allocate(requestId) {
      const scope = () => {
        const taskScopeId = binding.taskScopeId ?? source.taskScopeId;
        if (taskScopeId !== undefined) return taskScopeId;
        throw new VerdalError('remote-cloud-task-scope-unavailable');
      };
      const options = cloudOptionsFor(services, settings, scope);
      return connections.allocate(connectionId, projectId, requestId, source.id, options, 'resume');
    },
    keep: destinationId => keep({ ...intent(), destinationId }),
    renew,
  });
  const read = () => {
    assertWanted();
    return connections.environment(connectionId, found.id);
  };
  const ready = await untilWorking(found, read, {
    ended: 'remote-resume-recovery-required',
    late: 'remote-resume-queued-retry-after-ready',
  });
  if (ready.projectId === projectId && ready.directory === directory) return ready;
  throw new VerdalError('remote-resume-scope-mismatch');
}
