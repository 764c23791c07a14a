/**
 * Finds words in all calls, by their beginning. The texts of a call are kept folded and in one piece:
 * to look through that takes a fraction of what words in tables would, and much less memory.
 */
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import type { CallSearchEntry, CallSearchMatch } from '../../../../domain/calls/call-search.ts';
import { foldText } from '../../../../domain/search/text-query.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { type CallFilter, isWanted } from './call-filter.ts';
import { placesOf, type SearchPlace } from './call-places.ts';
import { searchSnippet, searchTerms } from './search-words.ts';

const MAX_RESULTS = 50;
const HITS_PER_CALL = 3;
const SNIPPET_CHARS = 160;
const WEIGHT = { title: 4, chapter: 2, summary: 2, segment: 1 } as const;
const WORD_CHARACTER = /[\p{L}\p{N}]/u;

/** Gives the name under which a speaker of the call is shown. */
export type LabelOf = (call: CallRecord) => (speaker: string) => string;

export interface CallSearchOptions extends CallFilter {
  readonly limit?: number | undefined;
  readonly hitsPerCall?: number | undefined;
  readonly snippetChars?: number | undefined;
  /** Only phrases of speakers with this in their names. */
  readonly speaker?: string | undefined;
}

interface IndexedCall {
  readonly call: CallRecord;
  readonly places: readonly SearchPlace[];
  readonly text: string;
  /** Where each place begins in the text; the last one is the text's end. */
  readonly starts: readonly number[];
}

interface Found extends IndexedCall {
  /** How many of the words each place has, by the place's index. */
  readonly counts: ReadonlyMap<number, number>;
  readonly score: number;
}

export class CallSearchIndex {
  readonly #labelOf: LabelOf;
  readonly #log: (line: string) => void;
  readonly #calls = new Map<string, IndexedCall>();

  constructor(labelOf: LabelOf, log: (line: string) => void) {
    this.#labelOf = labelOf;
    this.#log = log;
  }

  /** Reads the texts only where they changed. A call that is being deleted may have none any more. */
  set(call: CallRecord): void {
    const held = this.#calls.get(call.id);
    if (held?.call === call) return;
    try {
      const isSame = held !== undefined && hasSameTexts(held.call, call);
      this.#calls.set(call.id, isSame ? { ...held, call } : read(call));
    } catch (error) {
      this.#calls.delete(call.id);
      this.#log(`transcription: call ${call.id} can't be searched: ${messageOf(error)}`);
    }
  }

  /** From now on there are these calls and no others. */
  sync(calls: readonly CallRecord[]): void {
    const ids = new Set(calls.map(({ id }) => id));
    for (const id of this.#calls.keys()) if (!ids.has(id)) this.#calls.delete(id);
    for (const call of calls) this.set(call);
  }

  search(query: string, options: CallSearchOptions): readonly CallSearchEntry[] {
    const terms = searchTerms(query);
    if (terms.length === 0) return [];
    const found: Found[] = [];
    for (const indexed of this.#calls.values()) {
      if (!isWanted(indexed.call, options)) continue;
      const counts = countTerms(indexed, terms, this.#countingPlaces(indexed.call, options));
      if (counts) found.push({ ...indexed, counts, score: scoreOf(indexed.places, counts) });
    }
    return found
      .sort((one, other) => other.score - one.score || other.call.startedAt - one.call.startedAt)
      .slice(0, Math.min(options.limit ?? MAX_RESULTS, MAX_RESULTS))
      .map(each => this.#entryOf(each, terms, options));
  }

  #countingPlaces(
    call: CallRecord,
    { speaker }: CallSearchOptions,
  ): (place: SearchPlace) => boolean {
    const wanted = foldText(speaker?.trim() ?? '');
    if (wanted === '') return () => true;
    const label = this.#labelOf(call);
    return place => place.speaker !== null && foldText(label(place.speaker)).includes(wanted);
  }

  #entryOf(
    { call, places, counts }: Found,
    terms: readonly string[],
    { hitsPerCall = HITS_PER_CALL, snippetChars = SNIPPET_CHARS }: CallSearchOptions,
  ): CallSearchEntry {
    const label = this.#labelOf(call);
    const hits = bestPlaces(places, counts).slice(0, hitsPerCall);
    return {
      callId: call.id,
      title: call.title,
      appName: call.appName,
      startedAt: call.startedAt,
      durationSec: call.durationSec,
      archived: call.archived === true,
      hits: hits.map(
        ({ text, ...place }): CallSearchMatch => ({
          ...place,
          ...(place.speaker !== null && { speakerName: label(place.speaker) }),
          ...searchSnippet(text, terms, snippetChars),
        }),
      ),
      total: counts.size,
    };
  }
}

/** Records are replaced and never changed, and so are their parts. */
function hasSameTexts(one: CallRecord, other: CallRecord): boolean {
  return (
    one.segments === other.segments &&
    one.title === other.title &&
    one.digest === other.digest &&
    one.chapters === other.chapters
  );
}

function read(call: CallRecord): IndexedCall {
  const places = placesOf(call);
  const starts = [0];
  let end = 0;
  const texts = places.map(({ text }) => {
    const folded = foldText(text);
    end += folded.length + 1;
    starts.push(end);
    return folded;
  });
  return { call, places, starts, text: texts.join('\n') };
}

/** Null unless the call has every word, be it in different places. */
function countTerms(
  { text, starts, places }: IndexedCall,
  terms: readonly string[],
  counts: (place: SearchPlace) => boolean,
): ReadonlyMap<number, number> | null {
  const found = new Map<number, number>();
  for (const term of terms) {
    let isThere = false;
    let index = 0;
    let at = text.indexOf(term);
    while (at >= 0) {
      if (at > 0 && isWordCharacter(text.charCodeAt(at - 1))) {
        at = text.indexOf(term, at + 1);
        continue;
      }
      while ((starts[index + 1] ?? text.length) <= at) index += 1;
      const place = places[index];
      if (place && counts(place)) {
        found.set(index, (found.get(index) ?? 0) + 1);
        isThere = true;
      }
      at = text.indexOf(term, starts[index + 1]);
    }
    if (!isThere) return null;
  }
  return found;
}

/** Most words in one place, then the best field, then the number of places. */
function scoreOf(places: readonly SearchPlace[], counts: ReadonlyMap<number, number>): number {
  let words = 0;
  let weight = 0;
  for (const [index, count] of counts) {
    words = Math.max(words, count);
    weight = Math.max(weight, WEIGHT[places[index]?.field ?? 'segment']);
  }
  return 10 * words + weight + Math.min(counts.size, 10) / 10;
}

function bestPlaces(
  places: readonly SearchPlace[],
  counts: ReadonlyMap<number, number>,
): readonly SearchPlace[] {
  const matches = places.flatMap((place, index) => {
    const count = counts.get(index);
    return count === undefined ? [] : [{ place, count }];
  });
  matches.sort(
    (one, other) =>
      other.count - one.count ||
      WEIGHT[other.place.field] - WEIGHT[one.place.field] ||
      (one.place.start ?? -1) - (other.place.start ?? -1),
  );
  return matches.map(({ place }) => place);
}

/** By UTF-16 unit: 0 not known yet, 1 belongs to words, 2 parts them. */
const unitKinds = new Int8Array(0x1_0000);

function isWordCharacter(unit: number): boolean {
  if (unitKinds[unit] === 0) {
    unitKinds[unit] = WORD_CHARACTER.test(String.fromCharCode(unit)) ? 1 : 2;
  }
  return unitKinds[unit] === 1;
}
