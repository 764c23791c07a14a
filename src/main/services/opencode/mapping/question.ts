/** The card with the agent's questions, and the way of the answers back to the engine. */
import type {
  QuestionItem,
  QuestionOption,
  QuestionPart,
} from '../../../../domain/chats/message-parts.ts';
import { cutText } from '../../../../shared/plain-text.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import { redactSecrets } from '../../log/secrets.ts';

const OPTIONS_MAX = 12;
const QUESTION_MAX = 4000;
const HEADER_MAX = 120;
const LABEL_MAX = 200;
const DESCRIPTION_MAX = 1000;

export interface EngineQuestionRequest {
  readonly id: string;
  readonly sessionID: string;
  /** As the engine sent them. */
  readonly questions: readonly unknown[];
}

/** What the card shows of an option, and the label by which the engine knows it. */
interface ShownOption extends QuestionOption {
  readonly engineLabel: string;
}

/** `subagent` is the title of the one that asks, when it isn't the chat's own agent. */
export function mapQuestion(
  request: EngineQuestionRequest,
  askedAt: number,
  subagent?: string,
): QuestionPart {
  return {
    type: 'question',
    id: request.id,
    questions: request.questions.map(questionItem).filter(item => item !== null),
    answers: null,
    askedAt,
    ...(subagent && { subagent: redactSecrets(subagent) }),
  };
}

/**
 * Gives the engine its own labels for the options that the user chose. There is one list of answers
 * for each question of the card; the engine also expects one for those that the card leaves out.
 */
export function questionOptionAnswers(
  questions: readonly unknown[],
  answers: readonly (readonly string[])[],
): readonly (readonly string[])[] {
  const left = answers.values();
  return questions.map(question => {
    if (questionItem(question) === null) return [];
    const options = shownOptions(question);
    return (left.next().value ?? []).map(answer => engineAnswer(options, answer));
  });
}

/** The user's own words match no option and stay as they are. */
function engineAnswer(options: readonly ShownOption[], answer: string): string {
  const chosen = options.filter(({ label }) => label === answer);
  const [label = answer, ...others] = new Set(chosen.map(({ engineLabel }) => engineLabel));
  if (others.length > 0) throw new Error('question-option-ambiguous');
  return label;
}

function questionItem(value: unknown): QuestionItem | null {
  if (!isRecord(value)) return null;
  const question = boundedText(value.question, QUESTION_MAX);
  if (question === '') return null;
  return {
    header: boundedText(value.header, HEADER_MAX),
    question,
    options: shownOptions(value).map(({ label, description }) => ({ label, description })),
    multiple: value.multiple === true,
    custom: value.custom !== false,
  };
}

function shownOptions(question: unknown): readonly ShownOption[] {
  if (!isRecord(question) || !Array.isArray(question.options)) return [];
  return question.options.flatMap(shownOption).slice(0, OPTIONS_MAX);
}

function shownOption(option: unknown): readonly ShownOption[] {
  if (!isRecord(option) || typeof option.label !== 'string') return [];
  const label = boundedText(option.label, LABEL_MAX);
  if (label === '') return [];
  const description = boundedText(option.description, DESCRIPTION_MAX);
  return [{ label, description, engineLabel: option.label }];
}

/** Masked before it is cut: half of a secret would no longer be known as one. */
function boundedText(value: unknown, maximum: number): string {
  return typeof value === 'string' ? cutText(redactSecrets(value), maximum).trim() : '';
}
