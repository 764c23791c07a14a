/** Gives the answers to the agents' questions back to the engine. */
import { isOpenQuestion } from '../../../../domain/chats/chat-rules.ts';
import type { AnsweredBy, QuestionPart } from '../../../../domain/chats/message-parts.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import { questionOptionAnswers } from '../../opencode/mapping/question.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import type { QuestionEntry, SessionState } from '../sessions/session-state.ts';
import type { ApprovalServices } from './approval-services.ts';
import { rejectQuestion, replyToQuestion } from './engine-replies.ts';
import type { StoppedSessions } from './stopped-requests.ts';

const STALE_QUESTION = 'question-no-longer-open';

type Answers = readonly (readonly string[])[];

interface OpenQuestion {
  readonly env: RunningEnvironment;
  readonly directory: string;
  readonly entry: QuestionEntry;
  readonly state: SessionState;
  readonly sid: string;
}

export class AgentQuestions {
  readonly #services: ApprovalServices;
  readonly #replies = new SerialQueue();

  constructor(services: ApprovalServices) {
    this.#services = services;
  }

  /** One list for each question of the card, with the options as they are shown. */
  answer(
    chatId: string,
    id: string,
    answers: Answers,
    answeredBy: AnsweredBy = { kind: 'user' },
  ): Promise<void> {
    return this.#decide(chatId, id, async open => {
      const { part, rawQuestions } = open.entry;
      const isComplete =
        answers.length === part.questions.length && answers.every(list => list.length > 0);
      if (!isComplete) throw new Error('question-answers-count-mismatch');
      const ofEngine =
        rawQuestions.length > 0 ? questionOptionAnswers(rawQuestions, answers) : answers;
      const { env, directory } = open;
      await this.#deliver(open, replyToQuestion(env.runtime, directory, id, ofEngine));
      return card => ({ ...card, answers, answeredBy, dismissed: false });
    });
  }

  dismiss(chatId: string, id: string): Promise<void> {
    return this.#decide(chatId, id, async open => {
      await this.#deliver(open, rejectQuestion(open.env.runtime, open.directory, id));
      const answeredBy = { kind: 'user' } as const;
      return card => (card.answers ? card : { ...card, answeredBy, dismissed: true });
    });
  }

  hasOpen({ questions }: SessionState): boolean {
    return [...questions.values()].some(({ part }) => isOpenQuestion(part));
  }

  /** After a stop. Tells whether any was open. */
  expire({ questions }: SessionState, sessions: StoppedSessions): boolean {
    const open = [...questions.values()].filter(
      ({ part, sessionID }) => isOpenQuestion(part) && (sessions?.has(sessionID) ?? true),
    );
    for (const entry of open) entry.part = { ...entry.part, expired: true };
    return open.length > 0;
  }

  /** Sends the decision and shows it on the card. One that has been decided already stays. */
  #decide(
    chatId: string,
    id: string,
    send: (open: OpenQuestion) => Promise<(card: QuestionPart) => QuestionPart>,
  ): Promise<void> {
    return this.#replies.run(JSON.stringify([chatId, id]), async () => {
      const open = await this.#find(chatId, id);
      if (!open) return;
      const decided = await send(open);
      const { state, sid } = open;
      const entry = state.questions.get(id);
      if (entry && !entry.part.expired) entry.part = decided(entry.part);
      this.#services.resume(state);
      this.#services.rebuild(sid);
    });
  }

  async #find(chatId: string, id: string): Promise<OpenQuestion | null> {
    const { context, directories } = this.#services;
    const { env } = context;
    const session = context.sessionOf(chatId);
    if (!env || !session) throw new Error(STALE_QUESTION);
    const { sid, state } = session;
    if (!currentQuestion(state, id)) return null;
    const directory = await directories.directoryOf(env, chatId);
    if (!context.isCurrent(env) || state.stopped) throw new Error(STALE_QUESTION);
    const entry = currentQuestion(state, id);
    return entry && { env, directory, entry, state, sid };
  }

  /** A reply that nobody confirmed may have arrived all the same: then the engine tells of it. */
  async #deliver({ env, state, entry }: OpenQuestion, sending: Promise<boolean>): Promise<void> {
    if (await sending) return;
    if (!this.#services.context.isCurrent(env)) throw new Error(STALE_QUESTION);
    if (currentQuestion(state, entry.part.id)) throw new Error('question-reply-not-delivered');
  }
}

/** Null when it has been decided already. */
function currentQuestion({ questions }: SessionState, id: string): QuestionEntry | null {
  const entry = questions.get(id);
  if (!entry || entry.part.expired) throw new Error(STALE_QUESTION);
  return isOpenQuestion(entry.part) ? entry : null;
}
