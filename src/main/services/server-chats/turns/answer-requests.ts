/** Takes the user's answers to the engine of a server, as long as they answer what the user saw. */
import type { AnsweredBy, PermissionDecision } from '../../../../domain/chats/message-parts.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { mapQuestion, questionOptionAnswers } from '../../opencode/mapping/question.ts';
import type { ServerChatContext } from '../agent-authority.ts';
import { type EngineReply, isMissing, replyTo } from '../engine-answers.ts';
import type { TurnServices } from './turn-services.ts';

const ANSWER_MAX = 4000;

export interface QuestionAnswer {
  /** One list for each question of the card. */
  readonly answers: readonly (readonly string[])[];
  readonly by: AnsweredBy;
}

export async function answerPermission(
  services: TurnServices,
  chatId: string,
  requestId: string,
  decision: PermissionDecision,
  note: string,
): Promise<void> {
  const { authority, decisions, requests, refreshAfterMutation } = services;
  const context = await authority.context(chatId);
  const { client, binding } = context;
  const { directory } = binding;
  const sessions = await sessionsOf(services, context);
  const open = await requests.permissions(client, directory, sessions);
  authority.assertCurrent(binding);
  const request = open.find(({ id }) => id === requestId);
  if (!request) throw new VerdalError('remote-decision-expired');
  decisions.assertDecision(chatId, requestId, request);

  const message = note.trim();
  const reply = client.v2.permission.reply({
    requestID: requestId,
    directory,
    // The engine would hold to "always" beyond a change of the settings.
    reply: decision === 'reject' ? 'reject' : 'once',
    ...(message !== '' && { message }),
  });
  await assertTaken(reply, 'remote-decision-expired');
  requests.answered(requestId);
  if (decision === 'chat') decisions.grant(chatId, request.permission, request.patterns);
  const card = decisions.answer(chatId, requestId);
  if (card?.type === 'permission') {
    decisions.rememberAnswer(chatId, requestId, { ...card, decision, note });
  }
  await refreshAfterMutation(chatId);
}

/** Without an answer the question is dismissed. */
export async function answerQuestion(
  services: TurnServices,
  chatId: string,
  requestId: string,
  answer: QuestionAnswer | null,
): Promise<void> {
  const { authority, decisions, requests, refreshAfterMutation } = services;
  const context = await authority.context(chatId);
  const { client, binding } = context;
  const { directory } = binding;
  const sessions = await sessionsOf(services, context);
  const open = await requests.questions(client, directory, sessions);
  authority.assertCurrent(binding);
  const request = open.find(({ id }) => id === requestId);
  if (!request) throw invalid();
  const { questions } = mapQuestion(request, 0);
  const isFitting =
    !answer ||
    (answer.answers.length === questions.length &&
      questions.every((question, index) => fits(question, answer.answers[index] ?? [])));
  if (!isFitting) throw invalid();
  decisions.assertDecision(chatId, requestId, request);

  const place = { requestID: requestId, directory };
  const told =
    answer && questionOptionAnswers(request.questions, answer.answers).map(row => [...row]);
  const reply: PromiseLike<EngineReply<unknown>> = told
    ? client.v2.question.reply({ ...place, answers: told })
    : client.v2.question.reject(place);
  await assertTaken(reply, 'remote-question-expired-or-invalid');
  const card = decisions.answer(chatId, requestId);
  if (card?.type === 'question') {
    decisions.rememberAnswer(chatId, requestId, {
      ...card,
      ...(answer
        ? { answers: answer.answers, answeredBy: answer.by, dismissed: false }
        : { answeredBy: { kind: 'user' }, dismissed: true }),
    });
  }
  await refreshAfterMutation(chatId);
}

/** A subagent asks in the name of the chat. */
async function sessionsOf(
  { snapshots }: TurnServices,
  { chat, binding }: ServerChatContext,
): Promise<ReadonlySet<string>> {
  const subagents = await snapshots.children(chat.id, true);
  return new Set([binding.sessionId, ...subagents.map(({ id }) => id)]);
}

function fits(
  { multiple, custom, options }: ReturnType<typeof mapQuestion>['questions'][number],
  row: readonly string[],
): boolean {
  if (row.length === 0 || (row.length > 1 && !multiple)) return false;
  return row.every(
    text =>
      text.trim() !== '' &&
      text.length <= ANSWER_MAX &&
      (custom || options.some(({ label }) => label === text)),
  );
}

/** The engine may have taken an answer without telling: then the next read shows it. */
async function assertTaken(call: PromiseLike<EngineReply<unknown>>, gone: string): Promise<void> {
  const reply = await replyTo(call);
  if (reply.error === undefined) return;
  const code = isMissing(reply) ? gone : 'remote-decision-outcome-unknown';
  throw new VerdalError(code, undefined, { cause: reply.error });
}

function invalid(): VerdalError {
  return new VerdalError('remote-question-expired-or-invalid');
}
