/** The row of a call in lists, which carries neither transcript nor summary. */
import { cutText, onOneLine } from '../../shared/plain-text.ts';
import { shortenAtWord } from '../chats/chat-titles.ts';
import { type CallDigest, shownDigest } from './call-digest.ts';
import type { CallRecord } from './call-record.ts';
import type { TranscriptSegment } from './transcript.ts';

const SNIPPET_CHARS = 120;
/** Shorter phrases are greetings as a rule. */
const SNIPPET_WORDS = 4;
const WORD = /[\p{L}\p{N}]+/gu;
const FIRST_SENTENCE = /^.*?[.!?…](?=\s|$)/;

type RowField =
  | 'id'
  | 'title'
  | 'appId'
  | 'appName'
  | 'startedAt'
  | 'durationSec'
  | 'status'
  | 'progress'
  | 'stage'
  | 'error'
  | 'speakerCount'
  | 'language'
  | 'snippet'
  | 'engine';

export interface CallSummary extends Pick<CallRecord, RowField> {
  readonly archived?: true;
  readonly kind?: 'meeting';
}

export function summaryOf(call: CallRecord): CallSummary {
  const { id, title, appId, appName, startedAt, durationSec, status, progress, stage } = call;
  const heard = new Set(call.segments.map(segment => segment.speaker)).size;
  return {
    id,
    title,
    appId,
    appName,
    startedAt,
    durationSec,
    status,
    progress,
    stage,
    error: call.error,
    speakerCount: heard || call.speakerCount,
    language: call.language,
    snippet: snippetFor(call),
    engine: call.engine,
    ...(call.archived && { archived: true }),
    ...(call.kind && { kind: call.kind }),
  };
}

/** What the call was about, in one line. */
function snippetFor(call: CallRecord): string | null {
  const shown = shownDigest(call.digest);
  return (shown && digestSnippet(shown.digest)) || callSnippetOf(call.segments) || call.snippet;
}

/** The first phrase that says something, else the first at all. */
function callSnippetOf(segments: readonly TranscriptSegment[]): string | null {
  let first: string | null = null;
  for (const segment of segments) {
    const text = onOneLine(segment.text);
    if (text === '') continue;
    if ((text.match(WORD)?.length ?? 0) >= SNIPPET_WORDS) return shortenAtWord(text, SNIPPET_CHARS);
    first ??= text;
  }
  return first === null ? null : shortenAtWord(first, SNIPPET_CHARS);
}

function digestSnippet({ lead }: Pick<CallDigest, 'lead'>, maximum = SNIPPET_CHARS): string {
  const text = lead.trim();
  return clipText(FIRST_SENTENCE.exec(text)?.[0] ?? text, maximum);
}

/** On one line, and cut where it is too long. */
export function clipText(text: string, maximum: number): string {
  const line = onOneLine(text);
  return line.length <= maximum ? line : `${cutText(line, maximum - 1).trimEnd()}…`;
}
