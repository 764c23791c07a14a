import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import { isBusy } from '../../../domain/chats/chat-rules.ts';
import { isRecord } from '../../../shared/unknown-values.ts';
import type { Store } from '../store/store.ts';
import type { RemoteAgentAuthority } from './agent-authority.ts';
import type { RemoteAgentDecisions } from './agent-decisions.ts';
import type { RemoteAgentJournal } from './agent-journal.ts';
import type { RemoteBinding } from './journal-records.ts';

export interface ForgetServerServices {
  readonly store: Pick<Store, 'getChat' | 'putChat' | 'getSetting'>;
  readonly state: RemoteAgentJournal;
  readonly authority: Pick<RemoteAgentAuthority, 'forgetConnection'>;
  readonly decisions: Pick<RemoteAgentDecisions, 'forget'>;
  readonly observation: { unwatch(chatId: string): void; cancelRefresh(chatId: string): void };
  readonly outbox: { forgetConnection(connectionId: string): void };
  emit(event: AgentEvent): void;
}

/** The user removes the server from this computer: its chats stay, and can only be read. */
export function forgetServer(services: ForgetServerServices, connectionId: string): void {
  const { store, state, authority, outbox } = services;
  authority.forgetConnection(connectionId);
  outbox.forgetConnection(connectionId);
  const bound = [...state.bindings.values()];
  for (const binding of bound) {
    if (binding.connectionId === connectionId) detach(services, binding);
  }
  for (const intents of [state.createIntents, state.forkIntents]) {
    for (const [key, intent] of intents) {
      if (intent.connectionId === connectionId) intents.delete(key);
    }
  }
  const scopes = store.getSetting('remoteCloudTaskScopes', {});
  for (const [action, scope] of state.cloudActions) {
    const owner = isRecord(scopes) ? scopes[scope] : undefined;
    if (isRecord(owner) && owner.connectionId === connectionId) state.cloudActions.delete(action);
  }
  state.save();
}

function detach(
  { store, state, decisions, observation, emit }: ForgetServerServices,
  { chatId, connectionId, sessionId }: RemoteBinding,
): void {
  observation.unwatch(chatId);
  observation.cancelRefresh(chatId);
  decisions.forget(chatId);
  for (const records of [
    state.bindings,
    state.waitingPrompts,
    state.projectLeases,
    state.delivery,
    state.resumeIntents,
    state.inputCopies,
  ]) {
    records.delete(chatId);
  }
  const chat = store.getChat(chatId);
  if (!chat) return;
  state.detached.set(chatId, connectionId);
  if (!isBusy(chat.status)) return;
  const stopped = { ...chat, status: 'stopped', updatedAt: Date.now() } as const;
  store.putChat(stopped, sessionId);
  emit({ type: 'chat.updated', chat: stopped });
}
