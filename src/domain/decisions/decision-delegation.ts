/** What an agent is told that answers a question for the user, and how its reply is read. */

import { cutText } from '../../shared/plain-text.ts';
import { isRecord } from '../../shared/unknown-values.ts';
import type { MessageRecord } from '../chats/chat-records.ts';
import { transcriptLines, transcriptTail } from '../chats/chat-transcript.ts';
import type { MessagePart, PlanPart, QuestionItem } from '../chats/message-parts.ts';
import type { AgentProfile } from '../settings/settings-document.ts';
import { optionViews } from './question-text.ts';

/** Less sure than this, the agent only advises. */
export const DELEGATION_CONFIDENCE_MIN = 0.6;
const TRANSCRIPT_CHARS = 12_000;
const REASON_MAX = 600;

const SYSTEM_PROMPT = `You decide for the user of Tarn Verdal: an agent working on their task asked them a question and they handed it to you.
Pick the answer the user would most likely pick, from what you know of the task. Prefer what can be undone, and what the asking agent recommends unless the task says otherwise.
Answer with one JSON object and nothing else: {"answers": [[...labels...] for each question in order], "confidence": 0..1, "reason": "one or two sentences in the language of the question"}.
Use the option labels exactly as given. Write your own words only for a question that allows them. When the decision is risky, cannot be undone, or the task does not tell you enough, give a confidence below ${DELEGATION_CONFIDENCE_MIN}: the user will decide, with your advice.`;

const PLAN_MARKS = { done: 'x', doing: '~', skipped: '-', todo: ' ' } as const;

export interface AgentDecision {
  /** For each question the chosen options or the agent's own words. */
  readonly answers: readonly (readonly string[])[];
  /** From 0 to 1. */
  readonly confidence: number;
  readonly reason: string;
}

export function delegationSystemPrompt({ name, prompt }: AgentProfile): string {
  return [SYSTEM_PROMPT, `Your role: «${name}».`, prompt.trim()]
    .filter(text => text !== '')
    .join('\n\n');
}

export function delegationRequest(
  chatTitle: string,
  transcript: string,
  questions: readonly QuestionItem[],
): string {
  const asked = questions.map(({ header, question, options, multiple, custom }, index) => ({
    index,
    header,
    question,
    options: options.map(({ label, description }) => ({ label, description })),
    multiple,
    ownWordsAllowed: custom,
  }));
  return [
    `Task: ${chatTitle}`,
    '',
    'The conversation so far (most recent last, shortened):',
    transcript || '(empty)',
    '',
    'Questions:',
    JSON.stringify(asked, null, 2),
  ].join('\n');
}

export function decisionTranscript(messages: readonly MessageRecord[]): string {
  return transcriptTail(messages.flatMap(messageEntries), TRANSCRIPT_CHARS);
}

/** Null when the reply does not answer every question. */
export function parseAgentDecision(
  reply: string,
  questions: readonly QuestionItem[],
): AgentDecision | null {
  const decision = objectIn(reply);
  const given = decision?.answers;
  if (!decision || !Array.isArray(given) || given.length !== questions.length) return null;
  const answers = questions.map((question, index) => answerTo(question, given[index]));
  if (answers.some(answer => answer.length === 0)) return null;
  const { confidence, reason } = decision;
  return {
    answers,
    confidence: Number.isFinite(confidence) ? Math.min(1, Math.max(0, Number(confidence))) : 0,
    reason: typeof reason === 'string' ? cutText(reason.trim(), REASON_MAX) : '',
  };
}

function messageEntries(message: MessageRecord): readonly string[] {
  const parts = message.role === 'assistant' ? message.parts : [];
  return [...transcriptLines([message]), ...parts.flatMap(partEntry)];
}

function partEntry(part: MessagePart): readonly string[] {
  if (part.type === 'plan') return [planEntry(part)];
  if (part.type !== 'question' || !part.answers) return [];
  const questions = part.questions.map(({ question }) => question).join(' / ');
  const answers = part.answers.map(answer => answer.join(', ')).join(' / ');
  return [`Earlier question: ${questions}\nAnswer: ${answers}`];
}

function planEntry({ steps }: PlanPart): string {
  const lines = steps.map(({ status, text }) => `- [${PLAN_MARKS[status]}] ${text}`);
  return ["Agent's plan:", ...lines].join('\n');
}

/** Models like to say something around the object that they were asked for. */
function objectIn(reply: string): Readonly<Record<string, unknown>> | null {
  try {
    const value: unknown = JSON.parse(reply.slice(reply.indexOf('{'), reply.lastIndexOf('}') + 1));
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

function answerTo(question: QuestionItem, given: unknown): readonly string[] {
  const values: readonly unknown[] = Array.isArray(given) ? given : [given];
  const choices = values.flatMap(value => {
    const text = typeof value === 'string' ? value.trim() : '';
    return text === '' ? [] : (choiceFor(question, text) ?? []);
  });
  return question.multiple ? [...new Set(choices)] : choices.slice(0, 1);
}

function choiceFor(question: QuestionItem, text: string): string | undefined {
  const isSame = (label: string) => label.toLowerCase() === text.toLowerCase();
  const option =
    question.options.find(({ label }) => isSame(label))?.label ??
    optionViews(question).find(({ label }) => isSame(label))?.value;
  if (option !== undefined) return option;
  return question.custom || question.options.length === 0 ? text : undefined;
}
