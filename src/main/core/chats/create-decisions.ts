import { decisionModel } from '../../../domain/decisions/decision-model.ts';
import { assertDecisionDelegation } from '../../../domain/decisions/decision-rules.ts';
import type { StreamEvent } from '../../../domain/ports/port-events.ts';
import type { ExecutionRouter } from '../../services/chats/execution/execution-router.ts';
import { DecisionHub } from '../../services/decisions/decision-hub.ts';
import { log } from '../../services/log/log.ts';
import type { CatalogService } from '../../services/models/catalog-service.ts';
import type { Store } from '../../services/store/store.ts';
import type { Account } from '../account/account.ts';
import type { SettingsService } from '../settings/settings-service.ts';

const DECISION_OUTPUT_TOKENS = 16_000;
const DECISION_TIMEOUT_MS = 180_000;

export interface DecisionServices {
  readonly store: Store;
  readonly settings: Pick<SettingsService, 'doc'>;
  readonly account: Pick<Account, 'key' | 'client'>;
  readonly catalog: Pick<CatalogService, 'list'>;
  readonly execution: Pick<ExecutionRouter, 'forChat'>;
  readonly send: (event: StreamEvent) => void;
}

/** Builds the hub of all that waits for the user's decision; it knows the chats of the profile. */
export function createDecisions(services: DecisionServices): DecisionHub {
  const { store, settings, account, catalog, execution, send } = services;
  const decisions = new DecisionHub({
    store,
    messages: chatId => store.listMessages(chatId),
    answer: async (chatId, ...answer) =>
      execution.forChat(chatId).answerQuestion(chatId, ...answer),
    agents: () => settings.doc.agents,
    rules: () => settings.doc.decisionAgents,
    assertDelegation: ({ executionTarget }) => assertDecisionDelegation(executionTarget),
    modelFor: (agent, chatId) =>
      decisionModel(agent, store.getChat(chatId)?.settings, catalog.list()),
    async complete({ modelId, reasoningEffort, system, user }) {
      const key = account.key();
      if (key === undefined) throw new Error('decision-model-sign-in-required');
      const limits = [DECISION_OUTPUT_TOKENS, DECISION_TIMEOUT_MS] as const;
      return account.client().complete(key, modelId, system, user, ...limits, reasoningEffort);
    },
    emit: snapshot => send({ port: 'decisions', snapshot }),
    log,
  });
  decisions.onAgentEvent({ type: 'chats.reset', chats: store.listChats() });
  return decisions;
}
