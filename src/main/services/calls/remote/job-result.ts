/** Reads what a transcription service has heard. Nothing in it is taken on trust. */
import { isSpeakerId } from '../../../../domain/calls/calls.ts';
import type {
  TranscriptResult,
  TranscriptSegment,
  TranscriptWord,
} from '../../../../domain/calls/transcript.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';

const SEGMENT_ID = /^seg-\d{1,6}$/;
const TEXT_MAX = 10_000;
const WORD_MAX = 200;
const LANGUAGE_MAX = 8;

/** Null for what is no result. */
export function resultOf(value: unknown): TranscriptResult | null {
  if (!isRecord(value) || !Array.isArray(value.segments)) return null;
  const segments = value.segments.filter(isRecord).map(segmentOf);
  const spoken = new Set(segments.map(({ speaker }) => speaker));
  const named = recordsIn(value.speakers).map(({ id }) => id);
  const order = ['me', ...named, ...[...spoken].sort()];
  const ids = new Set(order.filter(id => id === 'me' || spoken.has(id as string)) as string[]);
  return {
    segments,
    speakers: [...ids].map(id => ({ id, name: null })),
    language: languageOf(value.language),
    durationSec: numberOf(value.durationSec),
  };
}

function segmentOf(value: Readonly<Record<string, unknown>>, index: number): TranscriptSegment {
  const { id, speaker, start, end, text, words, language } = value;
  return {
    id: typeof id === 'string' && SEGMENT_ID.test(id) ? id : `seg-${index + 1}`,
    speaker: isSpeakerId(speaker) ? speaker : 's1',
    start: numberOf(start),
    end: numberOf(end),
    text: textOf(text, TEXT_MAX),
    words: recordsIn(words).map(wordOf),
    language: languageOf(language),
  };
}

function wordOf({ text, start, end }: Readonly<Record<string, unknown>>): TranscriptWord {
  return { text: textOf(text, WORD_MAX), start: numberOf(start), end: numberOf(end) };
}

function recordsIn(value: unknown): readonly Readonly<Record<string, unknown>>[] {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}

function numberOf(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : 0;
}

function textOf(value: unknown, longest: number): string {
  return typeof value === 'string' ? value.slice(0, longest) : '';
}

function languageOf(value: unknown): string | null {
  return typeof value === 'string' ? value.slice(0, LANGUAGE_MAX) : null;
}
