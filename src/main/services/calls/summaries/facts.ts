/** The first half of a summary: what was said that matters, each fact with the words that prove it. */
import { MEETING_KINDS, type MeetingKind } from '../../../../domain/calls/call-digest.ts';
import { clipText } from '../../../../domain/calls/call-summary.ts';
import { isSpeakerId } from '../../../../domain/calls/calls.ts';
import type { TranscriptSegment } from '../../../../domain/calls/transcript.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import {
  filledText,
  numberedTranscript,
  objectIn,
  type Prompt,
  type SpeakerLabel,
  writtenLanguage,
} from './model-texts.ts';
import { normalizedText, normalizeQuote, quotedSegment, quoteIn } from './quotes.ts';

export const FACTS_MAX = 60;
export const FACT_CHARS = 300;
const QUOTE_CHARS = 240;
const NAME_CHARS = 60;
const REACH = { offsets: [0, -1, 1], anywhere: true } as const;

const FACT_TYPES = ['decision', 'action_item', 'open_question', 'risk', 'key_point'] as const;
export type FactType = (typeof FACT_TYPES)[number];

export interface DigestFact {
  /** "f" and a number, from 1. */
  readonly id: string;
  readonly type: FactType;
  readonly text: string;
  readonly quote: string;
  readonly speaker: string;
  readonly segmentId: string;
  /** Who has to do it: a speaker's id, or the name of somebody else. */
  readonly owner: string | null;
  readonly due: string | null;
  /** What to ask the participants. */
  readonly clarify: string | null;
}

export interface FoundFacts {
  readonly kind: MeetingKind;
  readonly facts: readonly DigestFact[];
}

export function factsPrompt(
  segments: readonly TranscriptSegment[],
  label: SpeakerLabel,
  language: string | null,
): Prompt {
  const speakers = [...new Set(segments.map(({ speaker }) => speaker))];
  const ids = speakers.map(id => `${id} = ${label(id)}`).join('; ');
  const system = [
    'You extract facts from the transcript of a recorded call. The transcript comes from speech recognition: names and terms may be misheard.',
    `Write "text" and "clarify" in ${writtenLanguage(language)}; "quote" stays exactly as in the transcript.`,
    'Answer with one JSON object and nothing else:',
    '{"kind": MeetingKind, "facts": Fact[]}',
    `MeetingKind = ${MEETING_KINDS.map(kind => `"${kind}"`).join(' | ')} — the kind of meeting this is.`,
    'Fact = {"type": "decision" | "action_item" | "open_question" | "risk" | "key_point", "text": string, "quote": string, "speaker": string | null, "line": number, "owner": string | null, "due": string | null, "clarify": string | null}',
    'Rules:',
    '- Every fact is backed by "quote", words copied verbatim from one transcript line, and "line" is the number of that line. No quote, no fact.',
    '- A decision is only what was explicitly agreed; a proposal that nobody agreed to is a key point.',
    '- An action item is something that someone will do. "owner" and "due" only when they were said aloud in the call, otherwise null; never guess them.',
    '- An open question was asked and not answered; a risk is a concern, a blocker or a danger that was raised.',
    '- Keep an ambiguous fact (unclear who, what or when) and put the question to ask the participants into "clarify".',
    `- "speaker" and "owner" are ids of this list: ${ids}. "owner" may also be another person named in the call.`,
    `- At most ${FACTS_MAX} facts, the most important ones. Small talk is not a fact.`,
  ];
  return { system: system.join('\n'), user: numberedTranscript(segments, label) };
}

/** Null for an answer that is none. A fact whose quote nobody said is left out. */
export function parseFacts(
  answer: string,
  segments: readonly TranscriptSegment[],
): FoundFacts | null {
  const given = objectIn(answer);
  if (!isRecord(given) || !Array.isArray(given.facts)) return null;
  const heard = segments.map(normalizedText).join(' ');
  const facts: DigestFact[] = [];
  for (const entry of given.facts) {
    if (facts.length === FACTS_MAX) break;
    const fact = isRecord(entry) && provenFact(entry, segments, heard);
    if (fact) facts.push({ id: `f${facts.length + 1}`, ...fact });
  }
  return { kind: MEETING_KINDS.find(kind => kind === given.kind) ?? 'general', facts };
}

/** Who said it, and where, is told by the quote alone. */
function provenFact(
  given: Readonly<Record<string, unknown>>,
  segments: readonly TranscriptSegment[],
  heard: string,
): Omit<DigestFact, 'id'> | null {
  const { quote, line } = given;
  const type = FACT_TYPES.find(known => known === given.type);
  const text = filledText(given.text);
  if (!type || text === null || typeof quote !== 'string') return null;
  const named = Number.isInteger(line) ? Number(line) : null;
  const segment = quotedSegment({ quote, line: named }, segments, REACH);
  if (!segment) return null;
  const isTask = type === 'action_item';
  const due = isTask ? filledText(given.due) : null;
  const clarify = filledText(given.clarify);
  return {
    type,
    text: clipText(text, FACT_CHARS),
    quote: clipText(quote, QUOTE_CHARS),
    speaker: segment.speaker,
    segmentId: segment.id,
    owner: isTask ? ownerOf(filledText(given.owner), segments, heard) : null,
    due: due !== null && quoteIn(due, segment.text) ? clipText(due, NAME_CHARS) : null,
    clarify: clarify && clipText(clarify, FACT_CHARS),
  };
}

/** Somebody who takes part, or of whom the call speaks. */
function ownerOf(
  owner: string | null,
  segments: readonly TranscriptSegment[],
  heard: string,
): string | null {
  if (owner === null || segments.some(({ speaker }) => speaker === owner)) return owner;
  // "me" is also a word, and part of many.
  if (isSpeakerId(owner)) return null;
  const name = normalizeQuote(owner);
  return name !== '' && heard.includes(name) ? clipText(owner, NAME_CHARS) : null;
}
