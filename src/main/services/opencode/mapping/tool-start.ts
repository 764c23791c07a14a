/** A step keeps the earliest start that it was seen with, however often the engine tells of it. */
import type { EnginePart } from '../engine-records.ts';

export function toolStart(part: EnginePart | undefined): number | undefined {
  return part?.type === 'tool' && part.state.status !== 'pending'
    ? part.state.time.start
    : undefined;
}

export function withFirstStart(part: EnginePart, start: number | undefined): EnginePart {
  if (part.type !== 'tool' || part.state.status === 'pending') return part;
  if (start === undefined || part.state.time.start <= start) return part;
  return { ...part, state: startedAt(part.state, start) };
}

function startedAt<State extends { readonly time: { readonly start: number } }>(
  state: State,
  start: number,
): State {
  return { ...state, time: { ...state.time, start } };
}
