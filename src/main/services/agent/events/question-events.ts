/** The agent asks the user something, and the engine tells how that ended. */
import { z } from 'zod';
import { isOpenQuestion } from '../../../../domain/chats/chat-rules.ts';
import type { QuestionPart } from '../../../../domain/chats/message-parts.ts';
import { cutText } from '../../../../shared/plain-text.ts';
import { redactSecrets } from '../../log/secrets.ts';
import { mapQuestion } from '../../opencode/mapping/question.ts';
import { rootOf } from '../agent-context.ts';
import type { EventHandler } from './event-handler.ts';
import { cardPlace } from './request-place.ts';

const ANSWER_GROUPS_MAX = 32;
const ANSWERS_PER_GROUP_MAX = 20;
const ANSWER_CHARS_MAX = 4000;

const text = z.string();
const questionRequest = z.object({
  sessionID: text,
  id: text.min(1),
  questions: z.array(z.unknown()),
  tool: z.object({ messageID: text, callID: text }).optional(),
});
const questionReply = z.object({
  sessionID: text,
  requestID: text,
  answers: z.unknown().optional(),
});

export const questionAsked: EventHandler = ({ context, sessions, approvals }, properties) => {
  const request = questionRequest.parse(properties);
  const { sessionID, id, questions, tool } = request;
  const root = rootOf(context, sessionID);
  if (!root || root.state.questions.has(id)) return;
  const { sid, state } = root;
  const asking = context.sessions.get(sessionID);
  if (state.stopped || asking?.stopped) {
    // Asked before the engine heard of the stop: nobody is left to hear an answer.
    void approvals.dropQuestions(sid, state, new Set([sessionID]));
    return;
  }
  state.questions.set(id, {
    part: mapQuestion(request, Date.now(), asking?.subagent?.title),
    rawQuestions: questions,
    sessionID,
    ...cardPlace(sessions, root, sessionID, tool ?? { messageID: '' }),
  });
  context.patchChat(state.chatId, { status: 'awaiting' });
  sessions.rebuild(sid);
};

export const questionReplied: EventHandler = (services, properties) => {
  const { answers } = questionReply.parse(properties);
  settleQuestion(services, properties, card =>
    Array.isArray(answers)
      ? { ...card, answers: reportedAnswers(answers, card), answeredBy: { kind: 'user' } }
      : { ...card, dismissed: true },
  );
};

export const questionRejected: EventHandler = (services, properties) => {
  settleQuestion(services, properties, card => ({ ...card, dismissed: true }));
};

function settleQuestion(
  { context, sessions, approvals }: Parameters<EventHandler>[0],
  properties: Parameters<EventHandler>[1],
  settled: (card: QuestionPart) => QuestionPart,
): void {
  const { sessionID, requestID } = questionReply.parse(properties);
  const root = rootOf(context, sessionID);
  const question = root?.state.questions.get(requestID);
  if (!root || !question) return;
  if (isOpenQuestion(question.part)) question.part = settled(question.part);
  approvals.resumeIfAnswered(root.state);
  sessions.rebuild(root.sid);
}

function reportedAnswers(
  answers: readonly unknown[],
  { questions }: QuestionPart,
): readonly (readonly string[])[] {
  return answers.slice(0, Math.min(ANSWER_GROUPS_MAX, questions.length)).map(group =>
    (Array.isArray(group) ? group : [])
      .filter(answer => typeof answer === 'string')
      .slice(0, ANSWERS_PER_GROUP_MAX)
      .map(answer => cutText(redactSecrets(answer), ANSWER_CHARS_MAX)),
  );
}
