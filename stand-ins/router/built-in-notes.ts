/**
 * What the models say about recorded calls when nobody wrote a script: a title, the facts, the summary
 * and the chapters, all in the call's own words.
 */
import { wordsFor } from './built-in-words.ts';
import type { ModelMessage } from './script.ts';

const ABOUT_CALLS = /\brecorded calls?\b/i;
const LINE = /^\[(\d+)\] .*?: (.*)$/gm;
const MAX_FACTS = 12;
const MAX_CHAPTERS = 5;
const TITLE_WORDS = 5;

/** The first that fits tells what kind of fact a phrase is. */
const KINDS = [
  { type: 'open_question', sign: /\?/ },
  { type: 'decision', sign: /\b(?:agree|decide)|договорились|решили|решено/i },
  {
    type: 'action_item',
    sign: /\b(?:I|we)(?:'ll| will)\b|сделаю|пришлю|отправлю|подготовлю|позвоню/i,
  },
  { type: 'risk', sign: /\b(?:risk|afraid|worr)|риск|боюсь|опасн/i },
  { type: 'key_point', sign: /./ },
] as const;

interface Line {
  readonly line: number;
  readonly quote: string;
}

/** Null for a request about anything else. */
export function notesOnCall(messages: readonly ModelMessage[]): string | null {
  const system = messages.find(({ role }) => role === 'system')?.text ?? '';
  const asked = messages.findLast(({ role }) => role === 'user')?.text ?? '';
  if (!ABOUT_CALLS.test(system)) return null;
  if (system.includes('"facts"')) return JSON.stringify({ kind: 'general', facts: factsIn(asked) });
  if (system.includes('"chapters"')) return JSON.stringify({ chapters: chaptersIn(asked) });
  if (system.includes('"lead"')) return JSON.stringify(summaryOf(asked));
  const phrases = asked.split('\n\n').at(-1)?.split('\n') ?? [];
  return shortened(phrases.reduce((best, next) => (next.length > best.length ? next : best), ''));
}

function factsIn(transcript: string) {
  const told = new Set<string>();
  const lines = linesIn(transcript).filter(({ quote }) => {
    const isNew = !told.has(quote);
    told.add(quote);
    return isNew;
  });
  return lines.slice(0, MAX_FACTS).map(({ line, quote }) => {
    const type = KINDS.find(({ sign }) => sign.test(quote))?.type;
    return { type, text: quote, quote, speaker: null, line, owner: null, due: null, clarify: null };
  });
}

function summaryOf(facts: string) {
  const told: readonly { readonly id: string; readonly text: string }[] = JSON.parse(facts);
  const items = told.map(({ id, text }) => ({ fact: id, text }));
  return { lead: wordsFor(facts).callLead(told.length), items };
}

function chaptersIn(transcript: string) {
  const lines = linesIn(transcript);
  const step = Math.ceil(lines.length / MAX_CHAPTERS);
  return lines
    .filter((_, index) => index % step === 0)
    .map(line => ({ ...line, title: shortened(line.quote), summary: null }));
}

function linesIn(transcript: string): readonly Line[] {
  return [...transcript.matchAll(LINE)].map(([, line, quote = '']) => ({
    line: Number(line),
    quote,
  }));
}

function shortened(phrase: string): string {
  return phrase
    .split(/\s+/)
    .slice(0, TITLE_WORDS)
    .join(' ')
    .replace(/[.,:;!?]+$/, '');
}
