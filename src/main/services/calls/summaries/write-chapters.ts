/** The topics of a longer call, each with the phrase at which it begins. */
import type { CallChapter } from '../../../../domain/calls/call-digest.ts';
import { clipText } from '../../../../domain/calls/call-summary.ts';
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
import { normalizeQuote, quotedSegment } from './quotes.ts';

const MIN_SECONDS = 240;
const MIN_SEGMENTS = 12;
const MAX_CHAPTERS = 20;
const MIN_GAP_SECONDS = 45;
const TITLE_CHARS = 80;
const SUMMARY_CHARS = 200;
const TRANSCRIPT_CHARS = 120_000;
const REACH = { offsets: [0, 1, -1, 2], anywhere: false } as const;

type Segments = readonly TranscriptSegment[];

/** Short calls have none. */
export function hasChapters(segments: Segments): boolean {
  const [first, last] = [segments[0], segments.at(-1)];
  if (!first || !last || segments.length < MIN_SEGMENTS) return false;
  return last.end - first.start >= MIN_SECONDS;
}

export function chaptersPrompt(
  segments: Segments,
  label: SpeakerLabel,
  language: string | null,
): Prompt {
  const system = [
    'You split the transcript of a recorded call into chapters: the topics it went through, in order. The transcript comes from speech recognition: names and terms may be misheard.',
    `Write "title" and "summary" in ${writtenLanguage(language)}.`,
    'Answer with one JSON object and nothing else:',
    '{"chapters": [{"line": number, "quote": string, "title": string, "summary": string | null}]}',
    'Rules:',
    '- A chapter starts where a new topic starts; "line" is the number of the transcript line it starts at, and "quote" is a few words copied verbatim from that line.',
    '- The first chapter starts at line 1. Chapters follow in the order of the lines.',
    '- "title" is 2 to 6 words naming the topic (not the speakers); "summary" is one short sentence on what was said, or null.',
    `- Between 2 and ${MAX_CHAPTERS} chapters; a chapter covers at least a minute of talk. Small talk joins the next topic.`,
  ];
  return { system: system.join('\n'), user: numberedTranscript(segments, label, TRANSCRIPT_CHARS) };
}

/** Null for an answer that is none; empty where there are no two topics. */
export function parseChapters(answer: string, segments: Segments): readonly CallChapter[] | null {
  const given = objectIn(answer);
  if (!isRecord(given) || !Array.isArray(given.chapters)) return null;
  const [first] = segments;
  const found = given.chapters
    .map(entry => (isRecord(entry) ? provenChapter(entry, segments) : null))
    .filter(chapter => chapter !== null)
    .sort((one, other) => segments.indexOf(one.segment) - segments.indexOf(other.segment));
  const taken: typeof found = [];
  for (const chapter of found) {
    const last = taken.at(-1);
    const isApart = !last || chapter.segment.start - last.segment.start >= MIN_GAP_SECONDS;
    if (isApart && taken.length < MAX_CHAPTERS) taken.push(chapter);
  }
  if (taken.length < 2 || !first) return [];
  return taken.map(({ segment, ...texts }, index) => {
    // The first one always begins with the call.
    const { id, start } = index === 0 ? first : segment;
    return { id: `c${index + 1}`, ...texts, segmentId: id, start };
  });
}

function provenChapter(
  { line, quote, title, summary }: Readonly<Record<string, unknown>>,
  segments: Segments,
) {
  if (typeof title !== 'string' || normalizeQuote(title) === '' || !Number.isInteger(line)) {
    return null;
  }
  const named = { quote: typeof quote === 'string' ? quote : '', line: Number(line) };
  const segment = line === 1 ? segments[0] : quotedSegment(named, segments, REACH);
  if (!segment) return null;
  const about = filledText(summary);
  return {
    segment,
    title: clipText(title, TITLE_CHARS),
    summary: about && clipText(about, SUMMARY_CHARS),
  };
}
