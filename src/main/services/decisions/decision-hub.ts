/** Knows all that waits for the user's decision, and lets the user's own agents answer questions. */
import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type { DecisionRecord } from '../../../domain/chats/chat-records.ts';
import {
  DECISION_RECORDS_MAX,
  recentRecords,
  recordsSince,
} from '../../../domain/decisions/decision-rules.ts';
import { decisionScope } from '../../../domain/decisions/decision-scopes.ts';
import { DecisionTracker } from '../../../domain/decisions/decision-tracker.ts';
import type { DecisionsSnapshot } from '../../../domain/decisions/decisions.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import type { AgentProfile } from '../../../domain/settings/settings-document.ts';
import { messageOf, ownValue } from '../../../shared/unknown-values.ts';
import type { Store } from '../store/store.ts';
import { answerForUser, type DelegationServices } from './answer-for-user.ts';

export interface DecisionHubOptions extends DelegationServices {
  readonly store: Pick<Store, 'listDecisions' | 'putDecision' | 'pruneDecisions' | 'listMessages'>;
  readonly agents: () => readonly AgentProfile[] | undefined;
  /** For each scope of `decisionScope` the agent that answers there. */
  readonly rules: () => Readonly<Record<string, string>> | undefined;
  readonly emit: (snapshot: DecisionsSnapshot) => void;
}

export class DecisionHub {
  readonly #options: DecisionHubOptions;
  readonly #tracker: DecisionTracker;
  /** The newest first. */
  #records: readonly DecisionRecord[];
  /** The questions that a rule has handed over: what comes of it, it does so once. */
  readonly #ruled = new Set<string>();
  #flushing: ReturnType<typeof setTimeout> | undefined;
  /** As JSON. */
  #emitted: string | undefined;
  #isDisposed = false;

  constructor(options: DecisionHubOptions) {
    this.#options = options;
    const since = recordsSince(Date.now());
    options.store.pruneDecisions(since);
    this.#records = options.store.listDecisions(since, DECISION_RECORDS_MAX);
    this.#tracker = new DecisionTracker({
      changed: () => this.#scheduleFlush(),
      ended: record => this.#remember(record),
    });
  }

  snapshot(): DecisionsSnapshot {
    return { open: this.#tracker.list(), records: recentRecords(this.#records, Date.now()) };
  }

  onAgentEvent(event: AgentEvent): void {
    if (this.#isDisposed) return;
    switch (event.type) {
      case 'chats.reset':
        this.#tracker.setChats(event.chats);
        break;
      case 'chat.updated':
        this.#tracker.updateChat(event.chat);
        break;
      case 'chat.removed':
        this.#tracker.removeChat(event.chatId);
        this.#records = this.#records.filter(({ chatId }) => chatId !== event.chatId);
        this.#scheduleFlush();
        break;
      case 'messages.reset':
        this.#tracker.setMessages(event.chatId, event.messages);
        break;
      case 'message.updated':
        this.#tracker.updateMessage(event.chatId, event.message);
    }
  }

  /**
   * Has an agent of the user's answer a question. Ends when it has, or could not: what goes wrong
   * after the start shows in the decision.
   */
  async delegate(decisionId: string, agentId: string): Promise<void> {
    if (this.#isDisposed) throw new VerdalError('decision-hub-disposed');
    const decision = this.#tracker.get(decisionId);
    if (!decision) throw new VerdalError('decision-already-settled');
    if (decision.kind === 'permission') throw new VerdalError('decision-permission-user-only');
    this.#options.assertDelegation(decision);
    if (decision.delegation?.status === 'thinking') {
      if (decision.delegation.agentId === agentId) return;
      throw new VerdalError('decision-delegation-in-progress');
    }
    const agent = this.#agent(agentId);
    if (!agent) throw new VerdalError('decision-agent-missing');
    await answerForUser(this.#options, this.#tracker, decision, agent, () => this.#isDisposed);
  }

  dispose(): void {
    this.#isDisposed = true;
    clearTimeout(this.#flushing);
  }

  #agent(id: string): AgentProfile | undefined {
    return this.#options.agents()?.find(agent => agent.id === id);
  }

  #remember(record: DecisionRecord): void {
    this.#ruled.delete(record.id);
    const others = this.#records.filter(({ id }) => id !== record.id);
    this.#records = recentRecords([record, ...others], Date.now());
    try {
      this.#options.store.putDecision(record);
    } catch (error) {
      this.#options.log(`decisions: a record was not saved: ${messageOf(error)}`);
    }
    this.#scheduleFlush();
  }

  /** What changes together is told together. */
  #scheduleFlush(): void {
    if (!this.#isDisposed) this.#flushing ??= setTimeout(() => this.#flush(), 0);
  }

  #flush(): void {
    this.#flushing = undefined;
    this.#applyRules();
    const snapshot = this.snapshot();
    const text = JSON.stringify(snapshot);
    if (text === this.#emitted) return;
    this.#emitted = text;
    this.#options.emit(snapshot);
  }

  #applyRules(): void {
    const rules = this.#options.rules();
    for (const decision of this.#tracker.list()) {
      const { id, kind, folder, executionTarget } = decision;
      if (kind !== 'question' || decision.delegation || this.#ruled.has(id)) continue;
      const agentId = ownValue(rules, decisionScope(folder, executionTarget));
      if (agentId === undefined || !this.#agent(agentId)) continue;
      this.#ruled.add(id);
      this.delegate(id, agentId).catch(error =>
        this.#options.log(`decisions: rule for ${folder ?? 'no project'}: ${messageOf(error)}`),
      );
    }
  }
}
