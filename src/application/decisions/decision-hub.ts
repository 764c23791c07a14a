/** Knows everything that waits for the user's decision, and lets agents of the user's answer questions. */
import type { AgentEvent } from '../../domain/agent-events.ts';
import type { DecisionRecord, MessageRecord } from '../../domain/chat-records.ts';
import type { Decision, DecisionsSnapshot } from '../../domain/decisions.ts';
import type { AnsweredBy } from '../../domain/message-parts.ts';
import type { AgentProfile } from '../../domain/settings-document.ts';
import type { ReasoningEffort } from '../../domain/task-settings.ts';

export interface DecisionHubOptions {
  readonly records: {
    /** Those that ended at or after a time, the newest first. */
    readonly load: (since: number, limit: number) => readonly DecisionRecord[];
    readonly save: (record: DecisionRecord) => void;
    readonly prune: (before: number) => void;
  };
  readonly messages: (
    chatId: string,
  ) => readonly MessageRecord[] | Promise<readonly MessageRecord[]>;
  readonly answer: (
    chatId: string,
    partId: string,
    answers: readonly (readonly string[])[],
    by: AnsweredBy,
  ) => Promise<void>;
  readonly agents: () => readonly AgentProfile[] | undefined;
  /** The agent that answers for each scope of `decisionScope`. */
  readonly rules: () => Readonly<Record<string, string>> | undefined;
  /** Throws where no agent of this computer may answer. */
  readonly assertDelegation: (decision: Decision) => void;
  readonly modelFor: (agent: AgentProfile, chatId: string) => DecisionModel;
  readonly complete: (request: DecisionCompletion) => Promise<string>;
  readonly emit: (snapshot: DecisionsSnapshot) => void;
  readonly log: (text: string) => void;
}

export interface DecisionModel {
  readonly modelId: string;
  readonly reasoningEffort: ReasoningEffort | null;
}

export interface DecisionCompletion extends DecisionModel {
  readonly system: string;
  readonly user: string;
}

export class DecisionHub {
  constructor(_options: DecisionHubOptions) {}

  snapshot(): DecisionsSnapshot {
    throw new Error('not built yet');
  }

  onAgentEvent(_event: AgentEvent): void {
    throw new Error('not built yet');
  }

  /** Ends when the agent has answered, or could not. */
  delegate(_decisionId: string, _agentId: string): Promise<void> {
    throw new Error('not built yet');
  }

  dispose(): void {
    throw new Error('not built yet');
  }
}
