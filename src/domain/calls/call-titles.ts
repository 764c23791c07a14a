/** How a transcribed call gets its title: from a model, or from the first phrase that says something. */
import { onOneLine, withoutTrailing } from '../../shared/plain-text.ts';
import { shortenAtWord } from '../chats/chat-titles.ts';
import type { TranscriptSegment } from './transcript.ts';

export const TITLE_SYSTEM_PROMPT = 'You name recorded calls.';
export const TITLE_MAX_TOKENS = 2000;
export const TITLE_TIMEOUT_MS = 60_000;

const TITLE_MAX_WORDS = 6;
const PROMPT_CHARS = 2000;
const PHRASE_CHARS = 60;
const PHRASE_WORDS = 3;

/** With nothing but these a phrase is a greeting. */
const FILLER = new Set(
  (
    'алло ало привет приветствую здравствуйте здравствуй добрый день утро вечер доброе да нет ага угу ' +
    'так ну вот слышно слышите меня вы видно всем всех коллеги hello hi hey yes yeah no ok okay so can ' +
    'you hear me everyone good morning afternoon all'
  ).split(' '),
);

/** Asks a model for a title in the language of the call. */
export function titlePrompt(
  segments: readonly TranscriptSegment[],
  language: string | null,
): string {
  const named = languageName(language);
  const clause = named === null ? 'in the language of the conversation' : `in ${named}`;
  return [
    `Here is the beginning of a call transcript. Write a short title for the call, at most ${TITLE_MAX_WORDS} words, ${clause}.`,
    'Name the topic, not the participants. Reply with the title only: no quotes, no explanations, no final period.',
    '',
    shortenAtWord(beginningOf(segments), PROMPT_CHARS),
  ].join('\n');
}

function beginningOf(segments: readonly TranscriptSegment[]): string {
  let text = '';
  for (const segment of segments) {
    if (text.length >= PROMPT_CHARS) break;
    const phrase = segment.text.trim();
    if (phrase !== '') text += text === '' ? phrase : `\n${phrase}`;
  }
  return text;
}

/** The title without a model; null where everybody only says hello. */
export function fallbackTitle(
  appName: string | null,
  segments: readonly TranscriptSegment[],
): string | null {
  for (const { text } of segments) {
    const sentence = text.split(/(?<=[.!?…])\s+/).find(meaningful);
    if (sentence === undefined) continue;
    const bare = withoutTrailing(onOneLine(sentence), /[.!?…,;:\s]/);
    const first = String.fromCodePoint(bare.codePointAt(0) ?? 0);
    const phrase = shortenAtWord(first.toUpperCase() + bare.slice(first.length), PHRASE_CHARS);
    return appName ? `${appName} · ${phrase}` : phrase;
  }
  return null;
}

/** Whether a sentence can name a call. */
function meaningful(sentence: string): boolean {
  const words = sentence.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
  return words.length >= PHRASE_WORDS && words.some(word => !FILLER.has(word));
}

/** In English, such as "Russian" for "ru". */
export function languageName(code: string | null): string | null {
  if (code === null) return null;
  try {
    return new Intl.DisplayNames('en', { type: 'language' }).of(code) ?? null;
  } catch {
    return null;
  }
}
