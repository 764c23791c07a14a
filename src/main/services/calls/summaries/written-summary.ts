/** The second half of a summary: a model words the facts, and adds none. */
import type {
  CallDigest,
  DigestItem,
  DigestSection,
} from '../../../../domain/calls/call-digest.ts';
import { clipText } from '../../../../domain/calls/call-summary.ts';
import { isSpeakerId } from '../../../../domain/calls/calls.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import { type DigestFact, FACT_CHARS, type FactType, type FoundFacts } from './facts.ts';
import { MEETING_TEMPLATES } from './meeting-templates.ts';
import {
  filledText,
  objectIn,
  type Prompt,
  type SpeakerLabel,
  writtenLanguage,
} from './model-texts.ts';

const LEAD_CHARS = 600;
const LEAD_START = /"lead"\s*:\s*"/;
const ITEM_START = /"fact"\s*:\s*"([^"\\]*)"\s*,\s*"text"\s*:\s*"/g;
const STRING = /(?:[^"\\]+|\\.)*/sy;
/** An escape of which the rest is still to come, after whole ones. */
const OPEN_ESCAPE = /((?:^|[^\\])(?:\\\\)*)\\u[\da-f]{0,3}$/i;

const SECTION_OF: Readonly<Record<FactType, DigestSection>> = {
  decision: 'decisions',
  action_item: 'tasks',
  open_question: 'questions',
  risk: 'risks',
  key_point: 'highlights',
};

export interface WrittenSummary {
  readonly lead: string;
  /** What the model wrote, by the ids of the facts. */
  readonly items: ReadonlyMap<string, string>;
}

export function writePrompt(
  { kind, facts }: FoundFacts,
  label: SpeakerLabel,
  language: string | null,
): Prompt {
  const { lead, sections, guides } = MEETING_TEMPLATES[kind];
  const system = [
    `You write the summary of a recorded call (${kind}) for the person who recorded it, strictly from the facts given. Add nothing that is not in them.`,
    `Write in ${writtenLanguage(language)}. Be brief: each item one short sentence (about 15 words).`,
    'Answer with one JSON object and nothing else:',
    '{"lead": string, "items": [{"fact": string, "text": string}]}',
    `- lead: 2–3 sentences on ${lead}.`,
    '- items: the facts worth keeping, each rewritten as a short item; "fact" is its id. Leave out repeats and trivia.',
    "Sections the reader will see, in this order (a fact's section follows its type):",
    ...sections.map(section => `- ${section}${guides[section] ? `: ${guides[section]}` : ''}`),
  ];
  const told = facts.map(({ id, type, text, quote, speaker, owner, due, clarify }) => ({
    id,
    type,
    text,
    quote,
    speaker: label(speaker),
    owner: owner !== null && isSpeakerId(owner) ? label(owner) : owner,
    due,
    clarify,
  }));
  return { system: system.join('\n'), user: JSON.stringify(told) };
}

/** Null for an answer that is none. */
export function parseWritten(answer: string, facts: readonly DigestFact[]): WrittenSummary | null {
  const given = objectIn(answer);
  if (!isRecord(given)) return null;
  const lead = filledText(given.lead);
  if (lead === null) return null;
  const items = new Map<string, string>();
  for (const entry of Array.isArray(given.items) ? given.items : []) {
    const fact = isRecord(entry) && facts.find(({ id }) => id === entry.fact);
    if (!fact || items.has(fact.id)) continue;
    items.set(fact.id, clipText(filledText(entry.text) ?? fact.text, FACT_CHARS));
  }
  return { lead: clipText(lead, LEAD_CHARS), items };
}

/** What there is of an answer that is still being written; null where that is nothing. */
export function partlyWritten(answer: string, facts: readonly DigestFact[]): WrittenSummary | null {
  const start = LEAD_START.exec(answer);
  const lead = start ? openString(answer, start.index + start[0].length) : '';
  const items = new Map<string, string>();
  for (const { 0: beginning, 1: id = '', index } of answer.matchAll(ITEM_START)) {
    const text = openString(answer, index + beginning.length);
    const isNew = facts.some(fact => fact.id === id) && !items.has(id);
    if (isNew && text.trim() !== '') items.set(id, clipText(text, FACT_CHARS));
  }
  if (lead.trim() === '' && items.size === 0) return null;
  return { lead: clipText(lead, LEAD_CHARS), items };
}

/** The JSON string that begins there, as far as it goes. */
function openString(text: string, start: number): string {
  STRING.lastIndex = start;
  const written = STRING.exec(text)?.[0] ?? '';
  const isOpen = start + written.length >= text.length;
  const whole = isOpen ? written.replace(OPEN_ESCAPE, '$1') : written;
  try {
    return JSON.parse(`"${whole}"`);
  } catch {
    return whole;
  }
}

/** A draft shows only what the model has written; in the end no decision and no task may be missing. */
export function assembleDigest(
  { kind, facts }: FoundFacts,
  { lead, items }: WrittenSummary,
  { isDraft = false } = {},
): CallDigest {
  const sections: Record<DigestSection, DigestItem[]> = {
    highlights: [],
    decisions: [],
    tasks: [],
    risks: [],
    questions: [],
  };
  for (const fact of facts) {
    const isKept = !isDraft && mustStay(fact);
    const text = items.get(fact.id) ?? (isKept ? fact.text : null);
    if (text === null) continue;
    const { type, segmentId, quote, clarify } = fact;
    sections[SECTION_OF[type]].push(itemOf(fact, text));
    if (clarify === null || type === 'open_question') continue;
    const asked = { speaker: null, owner: null, due: null };
    sections.questions.push({ text: clarify, ...asked, segmentId, quote, clarify });
  }
  return { lead, ...sections, kind, order: MEETING_TEMPLATES[kind].sections };
}

function mustStay({ type, clarify }: DigestFact): boolean {
  return type === 'decision' || type === 'action_item' || clarify !== null;
}

/** A task is shown with who has to do it, anything else with who said it. */
function itemOf(fact: DigestFact, text: string): DigestItem {
  const { type, segmentId, quote, owner, due, clarify } = fact;
  const doer = owner !== null && isSpeakerId(owner) ? owner : null;
  const speaker = type === 'action_item' ? doer : fact.speaker;
  return { text, speaker, segmentId, quote, owner, due, clarify };
}
