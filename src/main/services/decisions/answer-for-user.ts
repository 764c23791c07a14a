import type { MessageRecord } from '../../../domain/chats/chat-records.ts';
import type { AnsweredBy } from '../../../domain/chats/message-parts.ts';
import {
  DELEGATION_CONFIDENCE_MIN,
  decisionTranscript,
  delegationRequest,
  delegationSystemPrompt,
  parseAgentDecision,
} from '../../../domain/decisions/decision-delegation.ts';
import type { DecisionModel } from '../../../domain/decisions/decision-model.ts';
import type { DecisionTracker } from '../../../domain/decisions/decision-tracker.ts';
import type { Decision, Delegation, OpenQuestion } from '../../../domain/decisions/decisions.ts';
import type { AgentProfile } from '../../../domain/settings/settings-document.ts';
import { messageOf } from '../../../shared/unknown-values.ts';

export interface DelegationServices {
  readonly messages: (
    chatId: string,
  ) => readonly MessageRecord[] | Promise<readonly MessageRecord[]>;
  readonly answer: (
    chatId: string,
    partId: string,
    answers: readonly (readonly string[])[],
    by: AnsweredBy,
  ) => Promise<void>;
  /** Throws where no agent of this computer may answer. */
  readonly assertDelegation: (decision: Decision) => void;
  readonly modelFor: (agent: AgentProfile, chatId: string) => DecisionModel;
  /** Gives the whole reply of the model. */
  readonly complete: (request: DecisionCompletion) => Promise<string>;
  readonly log: (text: string) => void;
}

interface DecisionCompletion extends DecisionModel {
  readonly system: string;
  readonly user: string;
}

/**
 * Has the agent answer the question as the user would; one that isn't sure only advises. Never fails:
 * the question shows what became of it. While the agent thinks, the user may answer, the question may
 * be asked anew and another agent may get it: then the late reply is dropped.
 */
export async function answerForUser(
  services: DelegationServices,
  tracker: DecisionTracker,
  question: OpenQuestion,
  agent: AgentProfile,
  isDisposed: () => boolean,
): Promise<void> {
  const { id, chatId, chatTitle, part } = question;
  const { questions } = part;
  const model = services.modelFor(agent, chatId);
  const delegate = { agentId: agent.id, name: agent.name, ...model };
  let shown: Delegation | null = null;
  const show = (delegation: Delegation) => {
    shown = delegation;
    tracker.setDelegation(id, delegation);
  };
  const isCurrent = () => {
    if (isDisposed() || tracker.delegationOf(id) !== shown) return false;
    if (isSameQuestion(tracker.get(id), question)) return true;
    tracker.setDelegation(id, null);
    return false;
  };
  show({ ...delegate, status: 'thinking' });
  try {
    const transcript = decisionTranscript(await services.messages(chatId));
    if (!isCurrent()) return;
    services.assertDelegation(question);
    const reply = await services.complete({
      ...model,
      system: delegationSystemPrompt(agent),
      user: delegationRequest(chatTitle, transcript, questions),
    });
    if (!isCurrent()) return;
    services.assertDelegation(question);
    const decision = parseAgentDecision(reply, questions);
    if (!decision) return show({ ...delegate, status: 'failed' });
    const { answers, confidence, reason } = decision;
    if (confidence < DELEGATION_CONFIDENCE_MIN) {
      return show({ ...delegate, status: 'unsure', reason, suggestion: answers });
    }
    show({ ...delegate, status: 'thinking', reason });
    await services.answer(chatId, part.id, answers, { kind: 'agent', ...delegate });
  } catch (error) {
    const reason = messageOf(error);
    services.log(`decisions: ${agent.name} could not decide ${id}: ${reason}`);
    if (isCurrent()) show({ ...delegate, status: 'failed', reason });
  }
}

function isSameQuestion(now: Decision | null, { part }: OpenQuestion): boolean {
  return (
    now?.kind === 'question' &&
    now.part.askedAt === part.askedAt &&
    JSON.stringify(now.part.questions) === JSON.stringify(part.questions)
  );
}
