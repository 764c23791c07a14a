/** A long call is read in windows that overlap, and what was found in each becomes one list. */
import type { MeetingKind } from '../../../../domain/calls/call-digest.ts';
import type { TranscriptSegment } from '../../../../domain/calls/transcript.ts';
import { type DigestFact, FACTS_MAX, type FoundFacts, factsPrompt, parseFacts } from './facts.ts';
import { numberedLine, type Prompt, type SpeakerLabel } from './model-texts.ts';
import { normalizeQuote } from './quotes.ts';

const WINDOW_CHARS = 40_000;
const OVERLAP_CHARS = 2000;
const MAX_WINDOWS = 4;
const MERGED_FACTS_MAX = 2 * FACTS_MAX;

export interface CallFacts extends FoundFacts {
  /** Where the summary ends; absent when that is the call's end. */
  readonly coveredUntilSec?: number;
}

/** Null where no answer held any facts. A request that fails ends it all. */
export async function extractFacts(
  segments: readonly TranscriptSegment[],
  label: SpeakerLabel,
  language: string | null,
  ask: (prompt: Prompt) => Promise<string>,
): Promise<CallFacts | null> {
  const found: (FoundFacts & { readonly weight: number })[] = [];
  const windows = factWindows(segments, label);
  for (const window of windows) {
    const part = parseFacts(await ask(factsPrompt(window, label, language)), window);
    if (part) found.push({ ...part, weight: window.length });
  }
  if (found.length === 0) return null;
  const merged = mergeFacts(
    found.flatMap(({ facts }) => facts),
    segments,
  );
  const last = windows.at(-1)?.at(-1);
  const isWhole = last === segments.at(-1);
  const ends = [merged.coveredUntilSec, isWhole ? undefined : last?.end].filter(
    end => end !== undefined,
  );
  return {
    kind: votedKind(found),
    facts: merged.facts,
    ...(ends.length > 0 && { coveredUntilSec: Math.min(...ends) }),
  };
}

/** Each begins again with the end of the one before, as a fact may stand on both sides of a cut. */
export function factWindows(
  segments: readonly TranscriptSegment[],
  label: SpeakerLabel,
): readonly (readonly TranscriptSegment[])[] {
  const windows: (readonly TranscriptSegment[])[] = [];
  let from = 0;
  while (windows.length < MAX_WINDOWS) {
    const sizes: number[] = [];
    let room = WINDOW_CHARS;
    for (const segment of segments.slice(from)) {
      const size = numberedLine(segment, sizes.length + 1, label).length + 1;
      room -= size;
      if (room < 0 && sizes.length > 0) break;
      sizes.push(size);
    }
    const to = from + sizes.length;
    windows.push(segments.slice(from, to));
    if (to === segments.length) break;
    let next = to;
    for (let again = 0; again < OVERLAP_CHARS && next > from + 1; next -= 1) {
      again += sizes[next - 1 - from] ?? 0;
    }
    from = next;
  }
  return windows;
}

/** That of the most phrases; of two, the one that was named first. */
function votedKind(
  votes: readonly { readonly kind: MeetingKind; readonly weight: number }[],
): MeetingKind {
  const sums = new Map<MeetingKind, number>();
  for (const { kind, weight } of votes) sums.set(kind, (sums.get(kind) ?? 0) + weight);
  return [...sums].reduce((best, next) => (next[1] > best[1] ? next : best))[0];
}

/** In the order of the call, each fact once. */
function mergeFacts(
  found: readonly DigestFact[],
  segments: readonly TranscriptSegment[],
): Pick<CallFacts, 'facts' | 'coveredUntilSec'> {
  const merged: DigestFact[] = [];
  for (const fact of found) {
    const index = merged.findIndex(taken => isSameFact(taken, fact));
    const taken = merged[index];
    if (taken) merged[index] = completed(taken, fact);
    else merged.push(fact);
  }
  const places = new Map(segments.map(({ id }, index) => [id, index]));
  const placeOf = ({ segmentId }: DigestFact) => places.get(segmentId) ?? segments.length;
  merged.sort((one, other) => placeOf(one) - placeOf(other));
  const kept = withoutMinorFacts(merged);
  const facts = kept
    .slice(0, MERGED_FACTS_MAX)
    .map((fact, index) => ({ ...fact, id: `f${index + 1}` }));
  const last = facts.at(-1);
  const end = last && segments[placeOf(last)]?.end;
  return {
    facts,
    ...(kept.length > facts.length && end !== undefined && { coveredUntilSec: end }),
  };
}

/** Where there are too many, key points go, here and there over the whole call. */
function withoutMinorFacts(facts: readonly DigestFact[]): readonly DigestFact[] {
  const surplus = facts.length - MERGED_FACTS_MAX;
  if (surplus <= 0) return facts;
  const isMinor = ({ type }: DigestFact) => type === 'key_point';
  const minor = facts.filter(isMinor).length;
  const share = Math.min(1, surplus / minor);
  let seen = 0;
  return facts.filter(fact => {
    if (!isMinor(fact)) return true;
    seen += 1;
    return Math.round(seen * share) === Math.round((seen - 1) * share);
  });
}

function isSameFact(one: DigestFact, other: DigestFact): boolean {
  if (one.segmentId !== other.segmentId) return false;
  const [first, second] = [normalizeQuote(one.quote), normalizeQuote(other.quote)];
  if (first === second) return true;
  return one.type === other.type && (first.includes(second) || second.includes(first));
}

function completed(fact: DigestFact, more: DigestFact): DigestFact {
  return {
    ...fact,
    owner: fact.owner ?? more.owner,
    due: fact.due ?? more.due,
    clarify: fact.clarify ?? more.clarify,
  };
}
