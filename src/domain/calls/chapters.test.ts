import { expect, test } from 'vitest';
import { transcriptHash } from './call-digest.ts';
import { chapterSeekTarget, chaptersOf, chaptersStale } from './chapters.ts';
import type { TranscriptSegment } from './transcript.ts';

const CHAPTERS = [{ start: 0 }, { start: 60 }, { start: 120 }];

test.each([
  ['forward', 30, 1, 60],
  ['forward from just before a chapter', 59.97, 1, 120],
  ['forward from the last', 130, 1, null],
  ['back soon after a beginning', 62, -1, 0],
  ['back later in a chapter', 65, -1, 60],
  ['back in the first', 1, -1, 0],
] as const)('a step %s', (_, time, direction, target) => {
  expect(chapterSeekTarget(CHAPTERS, time, direction)).toBe(target);
});

test('nothing comes before the first chapter but the first chapter', () => {
  expect(chapterSeekTarget([{ start: 5 }], 1, -1)).toBeNull();
  expect(chapterSeekTarget([{ start: 5 }], 1, 1)).toBe(5);
});

test('chapters follow their phrases, and are stale while the words differ', () => {
  const segment = (id: string, start: number, text: string): TranscriptSegment => ({
    id,
    speaker: 's1',
    start,
    end: start + 1,
    text,
    words: [],
  });
  const segments = [segment('seg-1', 9, 'Budget'), segment('seg-2', 4, 'Plans')];
  const chapter = (id: string, segmentId: string) => ({
    id,
    segmentId,
    title: id,
    start: 7,
    summary: null,
  });
  const stored = {
    chapters: [chapter('c1', 'seg-1'), chapter('c2', 'seg-2'), chapter('c3', 'gone')],
    modelId: 'm',
    createdAt: 0,
    sourceHash: transcriptHash(segments),
  };
  expect(chaptersOf(stored, segments).map(({ id, start }) => [id, start])).toEqual([
    ['c2', 4],
    ['c3', 7],
    ['c1', 9],
  ]);
  const edited = [segment('seg-1', 9, 'Budgets'), segment('seg-2', 4, 'Plans')];
  expect([segments, edited].map(now => chaptersStale(stored, now))).toEqual([false, true]);
});
