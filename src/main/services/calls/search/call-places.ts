/** Everything in a call that a search reads. */
import {
  type CallDigest,
  type DigestItem,
  shownDigest,
} from '../../../../domain/calls/call-digest.ts';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import type { CallSearchField } from '../../../../domain/calls/call-search.ts';
import { chaptersOf } from '../../../../domain/calls/chapters.ts';

export interface SearchPlace {
  readonly field: CallSearchField;
  readonly text: string;
  readonly segmentId: string | null;
  readonly start: number | null;
  readonly speaker: string | null;
}

const NOWHERE = { segmentId: null, start: null, speaker: null } as const;

export function placesOf(call: CallRecord): readonly SearchPlace[] {
  const { title, segments } = call;
  const places: SearchPlace[] = [{ field: 'title', text: title ?? '', ...NOWHERE }];
  const shown = shownDigest(call.digest);
  if (shown) {
    places.push({ field: 'summary', text: shown.digest.lead, ...NOWHERE });
    const starts = new Map(segments.map(({ id, start }) => [id, start]));
    for (const { text, segmentId } of itemsOf(shown.digest)) {
      const start = segmentId === null ? null : (starts.get(segmentId) ?? null);
      places.push({ field: 'summary', text, segmentId, start, speaker: null });
    }
  }
  for (const { title: topic, summary, segmentId, start } of chaptersOf(call.chapters, segments)) {
    const text = summary ? `${topic}. ${summary}` : topic;
    places.push({ field: 'chapter', text, segmentId, start, speaker: null });
  }
  for (const { text, id, start, speaker } of segments) {
    places.push({ field: 'segment', text, segmentId: id, start, speaker });
  }
  return places.filter(({ text }) => text.trim() !== '');
}

function itemsOf(digest: CallDigest): readonly DigestItem[] {
  const { highlights, decisions, tasks, questions, risks = [] } = digest;
  return [...highlights, ...decisions, ...tasks, ...questions, ...risks];
}
