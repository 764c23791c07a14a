/** Forks a chat of a managed environment: that is stopped and copied, and the fork made in the copy. */
import { setTimeout as pause } from 'node:timers/promises';
import { z } from 'zod';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { portErrorCode, VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { RemoteEnvironment } from '../../../../domain/servers/environments.ts';
import { digestOf } from '../../../../shared/node/digest.ts';
import { replyTo } from '../engine-answers.ts';
import type { ForkIntent, RemoteBinding } from '../journal-records.ts';
import {
  cloudOptionsFor,
  ENVIRONMENT_POLL_MS,
  endEnvironment,
  engineOf,
  isWorking,
  newRequestId,
  remoteTargetOf,
  requestedEnvironment,
  untilWorking,
} from './environments.ts';
import { type ForkPoint, forkSession, giveRules, namedFork, rulesOf } from './fork-chat.ts';
import type { LifecycleServices } from './lifecycle-services.ts';

const FORK_SOURCE_STOP_WAIT_MS = 120_000;

const statusesSchema = z.record(
  z.string(),
  z.looseObject({ type: z.enum(['idle', 'busy', 'retry']) }),
);

interface ManagedFork {
  readonly source: ChatRecord;
  readonly binding: RemoteBinding & { readonly environmentId: string };
  readonly projectId: string;
  readonly messageId: string | null;
  /** Of its record in the journal. */
  readonly key: string;
  /** Fails once the user has stopped the chat. */
  readonly assertWanted: () => void;
}

export async function forkManaged(
  services: LifecycleServices,
  source: ChatRecord,
  messageId: string | null,
  before: string | undefined,
): Promise<ChatRecord> {
  const { state, connections, authority } = services;
  const epoch = authority.epoch(source.id);
  const binding = authority.binding(source.id);
  const { connectionId, environmentId, sessionId, directory } = binding;
  const { projectId } = remoteTargetOf(source.settings);
  if (environmentId === null || projectId === undefined) {
    throw new VerdalError('managed-fork-scope-required');
  }
  const fork: ManagedFork = {
    source,
    binding: { ...binding, environmentId },
    projectId,
    messageId,
    key: digestOf([source.id, messageId]),
    assertWanted() {
      authority.assertCurrent(binding);
      authority.assertEpoch(source.id, epoch);
    },
  };
  const known = state.forkIntents.get(fork.key);
  if (known?.phase === 'unknown' || known?.phase === 'forking') {
    throw new VerdalError('remote-fork-outcome-unknown-open-server-history');
  }
  // The chat has gone on elsewhere since: what was copied then is out of date.
  if (known?.sourceEnvironmentId !== environmentId) renewIntent(services, fork);

  const destination = await copyOf(services, fork);
  const { id, taskScopeId } = destination;
  const { v2 } = await engineOf(services, binding, destination);
  const point: ForkPoint = { sessionID: sessionId, directory, before };
  const rules = await rulesOf(v2, point);
  const sessionID = await forkedSession(services, fork, () => forkSession(v2, point));
  await giveRules(v2, { sessionID, directory }, rules);
  const settings = {
    ...source.settings,
    executionTarget: {
      ...remoteTargetOf(source.settings),
      environmentId: id,
      ...(taskScopeId !== undefined && { cloudTaskScopeId: taskScopeId }),
    },
  };
  const attached = await services.attachSession(settings, sessionID);
  const named = await namedFork(services, source, attached);
  connections.completeAllocation(connectionId, intentOf(services, fork).requestId);
  state.forkIntents.delete(fork.key);
  state.cloudActions.delete(digestOf([source.id, 'fork', messageId]));
  state.save();
  return named;
}

/** An environment with the session of the source. One in which the fork was made is taken again. */
async function copyOf(services: LifecycleServices, fork: ManagedFork): Promise<RemoteEnvironment> {
  const { connections } = services;
  const { connectionId, environmentId } = fork.binding;
  const { phase, destinationId } = intentOf(services, fork);
  if (phase === 'forked' && destinationId !== undefined) {
    const made = await connections.environment(connectionId, destinationId);
    if (isWorking(made)) return made;
    renewIntent(services, fork);
  }
  const source = await connections.environment(connectionId, environmentId);
  fork.assertWanted();
  if (isWorking(source)) await stopSource(services, fork, source);
  const { inputDigest } = await untilStopped(services, fork);

  const found = await requestedEnvironment(services, {
    connectionId,
    current: () => ({
      requestId: intentOf(services, fork).requestId,
      environmentId: intentOf(services, fork).destinationId,
    }),
    allocate(requestId) {
      const { source, messageId, projectId } = fork;
      const scope = () => services.actionScope(source.id, 'fork', messageId);
      const options = cloudOptionsFor(services, source.settings, scope);
      return connections.allocate(
        connectionId,
        projectId,
        requestId,
        environmentId,
        options,
        'fork',
      );
    },
    keep: destinationId => keepIntent(services, fork, { destinationId }),
    renew: () => renewIntent(services, fork),
  });
  const notReady = 'remote-fork-environment-not-ready';
  const read = async () => {
    try {
      fork.assertWanted();
    } catch (error) {
      await endEnvironment(connections, connectionId, found).catch(() => {});
      throw error;
    }
    return connections.environment(connectionId, found.id);
  };
  await untilWorking(found, read, { ended: notReady, late: notReady });
  const ready = await read();
  if (ready.projectId !== fork.projectId || ready.inputDigest !== inputDigest) {
    throw new VerdalError('remote-fork-environment-scope-mismatch');
  }
  return ready;
}

/** Whatever works in the environment would end with it. */
async function stopSource(
  { outbox, connections, patch, observation }: LifecycleServices,
  { source, binding, assertWanted }: ManagedFork,
  { id, generation }: RemoteEnvironment,
): Promise<void> {
  const { connectionId, directory } = binding;
  const order = outbox.reserveControl(source.id);
  const { paused } = await outbox.refresh(source.id);
  try {
    await outbox.pause(source.id, true, order);
    const { v2 } = await engineOf({ connections }, binding, { id, generation });
    const { data } = await replyTo(v2.session.status({ directory }));
    assertWanted();
    const statuses = statusesSchema.safeParse(data).data;
    if (!statuses || Object.values(statuses).some(({ type }) => type !== 'idle')) {
      throw new VerdalError('remote-fork-requires-idle-session');
    }
  } catch (error) {
    if (paused === null) await goOn();
    throw error;
  }
  await endEnvironment(connections, connectionId, { id, generation });
  patch(source.id, { status: 'stopped' });
  observation.unwatch(source.id);

  async function goOn(): Promise<void> {
    try {
      await outbox.pause(source.id, false, order);
    } catch (error) {
      // The user has decided about it meanwhile.
      if (portErrorCode(error) !== 'remote-outbox-control-superseded') throw error;
    }
  }
}

async function untilStopped(
  { connections }: LifecycleServices,
  { binding, assertWanted }: ManagedFork,
): Promise<RemoteEnvironment> {
  const deadline = performance.now() + FORK_SOURCE_STOP_WAIT_MS;
  for (;;) {
    const source = await connections.environment(binding.connectionId, binding.environmentId);
    if (source.status === 'stopped') return source;
    if (source.status === 'quarantined' || performance.now() > deadline) {
      throw new VerdalError('remote-fork-checkpoint-not-ready');
    }
    await pause(ENVIRONMENT_POLL_MS);
    assertWanted();
  }
}

/** Made once. When nobody can tell whether it was, it isn't tried again. */
async function forkedSession(
  services: LifecycleServices,
  fork: ManagedFork,
  make: () => Promise<{ readonly id: string; readonly directory: string }>,
): Promise<string> {
  const { phase, sessionId } = intentOf(services, fork);
  if (phase === 'forked' && sessionId !== undefined) return sessionId;
  keepIntent(services, fork, { phase: 'forking' });
  try {
    const { id, directory } = await make();
    if (directory !== fork.binding.directory) {
      throw new VerdalError('remote-fork-session-scope-mismatch');
    }
    keepIntent(services, fork, { phase: 'forked', sessionId: id });
    return id;
  } catch (error) {
    keepIntent(services, fork, { phase: 'unknown' });
    throw error;
  }
}

function intentOf({ state }: LifecycleServices, { key }: ManagedFork): ForkIntent {
  const intent = state.forkIntents.get(key);
  // The user has removed the server meanwhile.
  if (!intent) throw new VerdalError('remote-operation-cancelled');
  return intent;
}

function keepIntent(
  services: LifecycleServices,
  fork: ManagedFork,
  change: Partial<ForkIntent>,
): void {
  const { state } = services;
  state.forkIntents.set(fork.key, { ...intentOf(services, fork), ...change });
  state.save();
}

function renewIntent({ state }: LifecycleServices, { key, binding }: ManagedFork): void {
  state.forkIntents.set(key, {
    connectionId: binding.connectionId,
    requestId: newRequestId('fork_'),
    sourceEnvironmentId: binding.environmentId,
    phase: 'preparing',
  });
  state.save();
}
