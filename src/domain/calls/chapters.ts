/** The chapters of a call as they are shown, and the way from one to the next. */
import { type CallChapter, type CallChapters, transcriptHash } from './call-digest.ts';
import { lastStarted, type TranscriptSegment } from './transcript.ts';

type Starting = Pick<CallChapter, 'start'>;

/** A chapter that begins in a moment has begun: seeking never lands exactly. */
const START_TOLERANCE = 0.05;
/** After so much of a chapter, a step back leads to its own beginning. */
const RESTART_AFTER = 3;

/** Each begins where its phrase does now, in the order of the call. */
export function chaptersOf(
  stored: Pick<CallChapters, 'chapters'> | undefined,
  segments: readonly TranscriptSegment[],
): readonly CallChapter[] {
  if (!stored?.chapters.length) return [];
  const starts = new Map(segments.map(({ id, start }) => [id, start]));
  return stored.chapters
    .map(chapter => ({ ...chapter, start: starts.get(chapter.segmentId) ?? chapter.start }))
    .sort((a, b) => a.start - b.start);
}

/** The transcript was corrected after they were made. */
export function chaptersStale(
  stored: CallChapters | undefined,
  segments: readonly TranscriptSegment[],
): boolean {
  return Boolean(stored?.chapters.length) && stored?.sourceHash !== transcriptHash(segments);
}

/** Of the chapter that plays at that time; -1 before the first. */
export function chapterIndexAt(chapters: readonly Starting[], time: number): number {
  return lastStarted(chapters, time + START_TOLERANCE);
}

/** Where a step to the next or the previous chapter leads; null where there is none. */
export function chapterSeekTarget(
  chapters: readonly Starting[],
  time: number,
  direction: 1 | -1,
): number | null {
  const current = chapterIndexAt(chapters, time);
  if (direction === 1) return chapters[current + 1]?.start ?? null;
  const start = chapters[current]?.start;
  if (start === undefined) return null;
  return time - start > RESTART_AFTER ? start : (chapters[Math.max(current - 1, 0)]?.start ?? null);
}
