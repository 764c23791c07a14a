/**
 * Orders what a search finds: first by how well a title fits, then the newest. The order has no
 * secrets, so that the same words find the same thing again.
 */
import { foldText } from '../../domain/search/text-query.ts';
import {
  entryIdOf,
  type SearchCorpus,
  type SearchEntry,
  type SearchKind,
  type SearchTarget,
} from './search-corpus.ts';

const RESULTS_PER_KIND = 8;
const RESULTS_OF_ONE_KIND = 50;
const ITEMS_BETWEEN_PAUSES = 128;

/** After these a word begins. */
const WORD_BREAK = /[\s\-_.«"(/\\]/;

export interface SearchFilter {
  readonly query: string;
  readonly scope: SearchKind | 'all';
  /** "all", "local" or the id of a server. */
  readonly place: string;
}

export interface SearchResult {
  readonly entry: SearchEntry;
  /** Not under the entry's own id: a chat can be found by itself and by a message. */
  readonly id: string;
  readonly detail: string;
  /** What was typed stands in a message. */
  readonly byMessage: boolean;
  readonly target: SearchTarget;
}

const IN_BODY = 3;
const IN_MESSAGE = 4;

/** Pauses now and then, for whoever has something more urgent to do. */
export function* rankSearchResults(
  { entries, messageHits }: SearchCorpus,
  { query, scope, place }: SearchFilter,
): Generator<undefined, readonly SearchResult[]> {
  const wanted = normalised(query);
  const limit = scope === 'all' ? RESULTS_PER_KIND : RESULTS_OF_ONE_KIND;
  const best = new Map<SearchKind, BestResults>();
  const offer = (result: SearchResult, rank: number) => {
    const { kind } = result.entry;
    const kept = best.get(kind) ?? new BestResults(limit);
    best.set(kind, kept);
    kept.add(result, rank);
  };
  /** Chats that only a message can still bring into the list. */
  const unmatched = new Map<string, SearchEntry>();
  let visited = 0;
  for (const entry of entries) {
    visited += 1;
    if (visited % ITEMS_BETWEEN_PAUSES === 0) yield;
    const { kind, id, detail, target } = entry;
    if (scope !== 'all' && scope !== kind) continue;
    if (place !== 'all' && place !== (entry.place?.id ?? 'local')) continue;
    const rank = rankOf(entry, wanted);
    if (rank !== null) offer({ entry, id, detail, byMessage: false, target }, rank);
    else if (kind === 'chat') unmatched.set(id, entry);
  }
  for (const hit of messageHits) {
    const entry = unmatched.get(entryIdOf(hit));
    if (!entry) continue;
    unmatched.delete(entry.id);
    const { chatId, messageId, snippet } = hit;
    // A chat of another computer opens as a whole.
    const target = entry.target.kind === 'chat' ? { ...entry.target, messageId } : entry.target;
    const id = `message:${hit.deviceId ? `${hit.deviceId}:` : ''}${chatId}:${messageId}`;
    offer({ entry, id, detail: snippet, byMessage: true, target }, IN_MESSAGE);
  }
  return [...best.values()]
    .flatMap(kept => kept.ranked)
    .sort(inOrder)
    .map(({ result }) => result);
}

/** Before anything is typed only the chats are of interest: the newest are shown. */
function rankOf({ kind, names, body }: SearchEntry, wanted: string): number | null {
  if (wanted === '') return kind === 'chat' ? 0 : null;
  const ranks = names.flatMap(name => titleRank(normalised(name), wanted) ?? []);
  if (ranks.length > 0) return Math.min(...ranks);
  return normalised(body).includes(wanted) ? IN_BODY : null;
}

/** At the title's beginning, at that of a word, or within one. */
function titleRank(title: string, wanted: string): 0 | 1 | 2 | null {
  const index = title.indexOf(wanted);
  if (index < 0) return null;
  if (index === 0) return 0;
  return WORD_BREAK.test(title.charAt(index - 1)) ? 1 : 2;
}

export function normalised(text: string): string {
  return foldText(text).replaceAll(/\s+/g, ' ').trim();
}

interface Ranked {
  readonly result: SearchResult;
  readonly rank: number;
}

/** What came first stays first among equals. */
function inOrder(a: Ranked, b: Ranked): number {
  return a.rank - b.rank || b.result.entry.updatedAt - a.result.entry.updatedAt;
}

/** Never holds more than can be shown, however many are offered. */
class BestResults {
  readonly ranked: Ranked[] = [];
  readonly #limit: number;

  constructor(limit: number) {
    this.#limit = limit;
  }

  add(result: SearchResult, rank: number): void {
    const own = { result, rank };
    const place = this.ranked.findLastIndex(other => inOrder(other, own) <= 0) + 1;
    if (place >= this.#limit) return;
    this.ranked.splice(place, 0, own);
    this.ranked.length = Math.min(this.ranked.length, this.#limit);
  }
}
