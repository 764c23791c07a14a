/** How a chat gets its title: from its first request, from a model, or from the chat it copies. */
import { cutText, onOneLine, withoutTrailing } from '../../shared/plain-text.ts';
import type { ChatRecord, ChatTitleLabel } from './chat-records.ts';

export const UNTITLED_CHAT = 'Новая задача';

/** What a copy and a fork add to the title that is stored; windows say it in their language. */
const LEGACY_TITLE_SUFFIX = { copy: ' (копия)', fork: ' (форк)' } as const;

const TITLE_MAX = 78;
const MODEL_TITLE_CHARS = 80;
/** The longest title that the user may give. */
export const CHAT_TITLE_LIMIT = 200;

const ELLIPSIS = '…';

type Titled = Pick<ChatRecord, 'title' | 'titleLabel'>;
type Derivation = keyof typeof LEGACY_TITLE_SUFFIX;
type DerivedTitleLabel = Extract<ChatTitleLabel, { readonly kind: Derivation }>;

/** Ends at a word where that doesn't cost half of the text. */
export function shortenAtWord(text: string, maximum: number): string {
  if (text.length <= maximum) return text;
  const start = cutText(text, maximum - 1);
  const blank = start.lastIndexOf(' ');
  const words = blank > maximum / 2 ? start.slice(0, blank) : start;
  return withoutTrailing(words, /[\s\p{P}]/u) + ELLIPSIS;
}

/** The title in a model's answer, freed of what models like to put around it. */
export function cleanTitle(answer: string): string | null {
  const line = answer.split(/\r?\n/).find(text => text.trim() !== '');
  if (line === undefined) return null;
  const words = line
    .trim()
    .replace(/^#+\s*/, '')
    .replace(/\*\*|__|`/g, '')
    .replace(/^(?:title|название|заголовок)\s*:\s*/i, '');
  const quoted = withoutTrailing(words, /[.。]/).replace(/^["'«“„‘]+/, '');
  const bare = withoutTrailing(withoutTrailing(quoted, /["'»”’]/), /[.。]/);
  const title = onOneLine(bare);
  return title === '' ? null : shortenAtWord(title, MODEL_TITLE_CHARS);
}

/** The first sentence of what the user asked for. */
export function titleFromTask(request: string, fallback: string = UNTITLED_CHAT): string {
  const [line = ''] = request.trim().split(/\r?\n/, 1);
  const end = line.search(/(?<=[.!?])\s/);
  const sentence = onOneLine(end < 0 ? line : line.slice(0, end));
  if (sentence === '') return fallback;
  if (sentence.length <= TITLE_MAX) return sentence;
  return cutText(sentence, TITLE_MAX - 3).trimEnd() + ELLIPSIS;
}

/** What an untitled chat is called after its first message; null when nothing changes. */
export function titleForFirstMessage(chat: Titled, text: string): string | null {
  const title = isUntitled(chat) ? titleFromTask(text) : UNTITLED_CHAT;
  return title === UNTITLED_CHAT ? null : title;
}

/** A label other than "untitled" tells that somebody gave the chat its title. */
export function isUntitled(chat: string | Titled): boolean {
  const { title, titleLabel } = typeof chat === 'string' ? { title: chat } : chat;
  if (titleLabel !== undefined && titleLabel?.kind !== 'untitled') return false;
  return title.trim() === '' || title === UNTITLED_CHAT;
}

/** The title and label of a copy or fork of the chat. */
export function derivedChatTitle(
  source: Titled,
  kind: Derivation,
  limit = Number.POSITIVE_INFINITY,
): { readonly title: string; readonly titleLabel: DerivedTitleLabel } {
  const suffix = LEGACY_TITLE_SUFFIX[kind];
  const kept = cutText(source.title, limit - suffix.length);
  const title = kept + suffix;
  const origin = kept === source.title ? derivedChatTitleLabel(source) : undefined;
  if (origin) {
    const sourceSuffixes = [...(origin.sourceSuffixes ?? []), origin.kind];
    return { title, titleLabel: { ...origin, kind, sourceSuffixes } };
  }
  const untitled = isUntitled(source) ? ({ sourceUntitled: true } as const) : {};
  return { title, titleLabel: { kind, source: kept, ...untitled } };
}

/** The chat's label as a copy or fork, as long as nobody has given the chat another title. */
export function derivedChatTitleLabel({
  title,
  titleLabel,
}: Titled): DerivedTitleLabel | undefined {
  if (!titleLabel || titleLabel.kind === 'untitled') return undefined;
  const { source, sourceSuffixes = [], kind } = titleLabel;
  // Labels also come from servers and older versions.
  if (typeof source !== 'string' || !Array.isArray(sourceSuffixes)) return undefined;
  const steps: readonly unknown[] = [...sourceSuffixes, kind];
  if (!steps.every(isDerivation)) return undefined;
  const labelled = source + steps.map(step => LEGACY_TITLE_SUFFIX[step]).join('');
  return labelled === title ? titleLabel : undefined;
}

function isDerivation(step: unknown): step is Derivation {
  return step === 'copy' || step === 'fork';
}
