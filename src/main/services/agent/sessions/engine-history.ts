/** Reads a session's history from the engine into what events have already told of it. */
import { isDeepStrictEqual } from 'node:util';
import type { MessageRecord } from '../../../../domain/chats/chat-records.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import {
  type EngineMessage,
  type EnginePart,
  enginePart,
  feedMessage,
} from '../../opencode/engine-records.ts';
import { toolStart, withFirstStart } from '../../opencode/mapping/tool-start.ts';
import type { SessionState } from './session-state.ts';

export interface HistoryEntry {
  readonly info: EngineMessage;
  readonly parts: readonly EnginePart[];
}

/** The parts of each message, by their ids. */
export type KnownHistory = ReadonlyMap<string, ReadonlySet<string>>;

/** What we can't read is left out, and told of. */
export function readHistory(
  entries: readonly { readonly info: unknown; readonly parts: readonly unknown[] }[],
  report: (problem: string) => void,
): readonly HistoryEntry[] {
  return entries.flatMap(({ info, parts }) => {
    const message = feedMessage.safeParse(info);
    if (!message.success) {
      report('a message of the history is incomplete');
      return [];
    }
    return { info: message.data, parts: parts.flatMap(part => readPart(part, report)) };
  });
}

export function knownHistory(state: SessionState | undefined): KnownHistory {
  const ids = (parts: readonly EnginePart[]) => new Set(parts.map(({ id }) => id));
  return new Map((state?.order ?? []).map(id => [id, ids(state?.parts.get(id) ?? [])] as const));
}

/** When each step began, as the stored feed shows it. */
export function startsOf(messages: readonly MessageRecord[]): ReadonlyMap<string, number> {
  const parts = messages.flatMap(message => (message.role === 'assistant' ? message.parts : []));
  return new Map(
    parts.flatMap(part => (part.type === 'tool' ? [[part.id, part.startedAt] as const] : [])),
  );
}

/**
 * Takes over the history. What has come by events since it was asked for is newer and stays;
 * `knownBefore` is what was known then: what the engine no longer has of that was removed there.
 */
export function loadHistory(
  state: SessionState,
  history: readonly HistoryEntry[],
  starts: ReadonlyMap<string, number>,
  knownBefore: KnownHistory,
): void {
  // Nothing removes a whole conversation but the end of its session.
  if (history.length === 0) return;
  const listed = new Set(history.map(({ info }) => info.id));
  const arrived = state.order.filter(id => !knownBefore.has(id) && !listed.has(id));
  for (const { info, parts } of history) {
    state.messages.set(info.id, newerOf(state.messages.get(info.id), info, isComplete));
    const streamed = state.parts.get(info.id) ?? [];
    state.parts.set(info.id, mergedParts(parts, streamed, starts, knownBefore.get(info.id)));
  }
  state.order = [...listed];
  for (const id of arrived) placeByTime(state, id);
  for (const id of knownBefore.keys()) {
    if (listed.has(id)) continue;
    state.messages.delete(id);
    state.parts.delete(id);
  }
}

/** The engine keeps a text only once it is complete: until then we know more of it. */
function withStreamedText(stored: EnginePart, live: EnginePart | undefined): EnginePart {
  if (stored.type !== 'text' && stored.type !== 'reasoning') return stored;
  if (live?.type !== stored.type || hasEnded(stored)) return stored;
  const isBeginning = live.text.length > stored.text.length && live.text.startsWith(stored.text);
  return isBeginning ? { ...stored, text: live.text } : stored;
}

function mergedParts(
  parts: readonly EnginePart[],
  streamed: readonly EnginePart[],
  starts: ReadonlyMap<string, number>,
  knownBefore: ReadonlySet<string> | undefined,
): EnginePart[] {
  const live = new Map(streamed.map(part => [part.id, part]));
  const listed = new Set(parts.map(({ id }) => id));
  const merged = parts.map(part => {
    const known = live.get(part.id);
    const start = starts.get(part.id) ?? toolStart(known);
    return newerOf(known, withFirstStart(withStreamedText(part, known), start), hasEnded);
  });
  const arrived = streamed.filter(({ id }) => !listed.has(id) && !knownBefore?.has(id));
  return [...merged, ...arrived];
}

/**
 * The history may have been read before the end that an event told of. What stays the same object
 * needn't be told again.
 */
function newerOf<T>(known: T | undefined, read: T, isOver: (item: T) => boolean): T {
  if (known === undefined) return read;
  return (isOver(known) && !isOver(read)) || isDeepStrictEqual(known, read) ? known : read;
}

function placeByTime(state: SessionState, id: string): void {
  const created = state.messages.get(id)?.time.created;
  if (created === undefined) return;
  const before = state.order.findLastIndex(
    other => (state.messages.get(other)?.time.created ?? Number.POSITIVE_INFINITY) <= created,
  );
  state.order.splice(before + 1, 0, id);
}

function readPart(part: unknown, report: (problem: string) => void): readonly EnginePart[] {
  try {
    return [enginePart(part)];
  } catch (error) {
    report(`a part of the history is left out: ${String(error)}`);
    return [];
  }
}

function isComplete({ time }: EngineMessage): boolean {
  return time.completed !== undefined;
}

function hasEnded(part: EnginePart): boolean {
  if (part.type === 'tool') return ['completed', 'error'].includes(part.state.status);
  return isRecord(part.time) && typeof part.time.end === 'number';
}
