/** The summary and the chapters that models write for a call. */
import type { ReasoningEffort } from '../tasks/task-settings.ts';
import type { TranscriptSegment } from './transcript.ts';

export const DIGEST_SECTIONS = ['highlights', 'decisions', 'tasks', 'risks', 'questions'] as const;
export type DigestSection = (typeof DIGEST_SECTIONS)[number];

export const MEETING_KINDS = [
  'general',
  'standup',
  'planning',
  'client',
  'interview',
  'review',
  'brainstorm',
] as const;
export type MeetingKind = (typeof MEETING_KINDS)[number];

export interface DigestItem {
  readonly text: string;
  readonly speaker: string | null;
  readonly segmentId: string | null;
  readonly quote?: string | null;
  readonly owner?: string | null;
  readonly due?: string | null;
  readonly clarify?: string | null;
}

export interface CallDigest {
  readonly lead: string;
  readonly highlights: readonly DigestItem[];
  readonly decisions: readonly DigestItem[];
  readonly tasks: readonly DigestItem[];
  readonly questions: readonly DigestItem[];
  readonly risks?: readonly DigestItem[];
  /** A `MeetingKind`, or one that a newer version knows. */
  readonly kind?: string;
  /** How the reader sees the sections. */
  readonly order?: readonly DigestSection[];
  /** The summary tells of the call up to this second only. */
  readonly coveredUntilSec?: number;
}

/** Marks a summary whose model the user picked. */
export interface DigestPick {
  readonly chosen?: true;
  readonly reasoningEffort?: ReasoningEffort | null;
}

export interface ReadyDigest extends DigestPick {
  readonly status: 'ready';
  readonly digest: CallDigest;
  readonly modelId: string;
  readonly createdAt: number;
  /** The `transcriptHash` of what it was made from. */
  readonly sourceHash: string;
}

export interface GeneratingDigest extends DigestPick {
  readonly status: 'generating';
  readonly modelId: string;
  /** Stands for the call meanwhile. */
  readonly previous: ReadyDigest | null;
  readonly startedAt?: number;
  readonly stage?: 'facts' | 'text';
  readonly draft?: CallDigest;
}

export interface FailedDigest {
  readonly status: 'failed';
  readonly error: string;
  readonly modelId: string | null;
  readonly previous: ReadyDigest | null;
}

/** Skipped: the transcript is too short for a summary. */
export type CallDigestState =
  | { readonly status: 'none' }
  | { readonly status: 'skipped' }
  | ReadyDigest
  | GeneratingDigest
  | FailedDigest;

export interface CallChapter {
  /** "c" and a number, from 1. */
  readonly id: string;
  readonly title: string;
  readonly segmentId: string;
  readonly start: number;
  readonly summary: string | null;
}

export interface CallChapters {
  readonly chapters: readonly CallChapter[];
  readonly modelId: string;
  readonly createdAt: number;
  readonly sourceHash: string;
}

/** The model that the user picked for a summary. */
export interface DigestChoice {
  readonly modelId: string;
  readonly reasoningEffort: ReasoningEffort | null;
}

/** The summary that stands for the call, also while a newer one is made or has failed. */
export function shownDigest(state: CallDigestState | undefined): ReadyDigest | null {
  switch (state?.status) {
    case 'ready':
      return state;
    case 'generating':
    case 'failed':
      return state.previous;
    default:
      return null;
  }
}

export function isDigestStale(
  state: CallDigestState | undefined,
  segments: readonly TranscriptSegment[],
): boolean {
  const shown = shownDigest(state);
  return shown !== null && shown.sourceHash !== transcriptHash(segments);
}

export function digestChoiceOf(state: CallDigestState | undefined): DigestChoice | null {
  if (state?.status !== 'ready' && state?.status !== 'generating') return null;
  if (!state.chosen) return null;
  return { modelId: state.modelId, reasoningEffort: state.reasoningEffort ?? null };
}

export function digestPick(choice: DigestChoice | null): DigestPick {
  return choice ? { chosen: true, reasoningEffort: choice.reasoningEffort } : {};
}

/** Changes with who says what, and not with when: FNV-1a over code points. */
export function transcriptHash(segments: readonly TranscriptSegment[]): string {
  let hash = 2_166_136_261;
  for (const { speaker, text } of segments) {
    for (const character of `${speaker}\0${text.trim()}\u0001`) {
      hash = Math.imul(hash ^ (character.codePointAt(0) ?? 0), 16_777_619);
    }
  }
  return (hash >>> 0).toString(16).padStart(8, '0');
}
