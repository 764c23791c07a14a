import type { DecisionsSnapshot } from '../../decisions/decisions.ts';

export interface DecisionsContract {
  snapshot(): DecisionsSnapshot;
  /** Ends when the agent has answered, or could not: the decision shows which. */
  delegate(decisionId: string, agentId: string): void;
}
