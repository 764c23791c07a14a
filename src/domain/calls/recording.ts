/** The recording under way, as the pages see it. */
import type { CaptureKind } from './calls.ts';

/** Native: with this computer's own capture. Browser: a tab hands its audio over. */
export type RecordingOrigin = 'native' | 'browser';

/** Auto: what is going on decides. Meeting: the microphone alone. */
export type RecordingRequest = 'auto' | 'call' | 'meeting';

/** The user's microphone, or what the computer plays. */
export type AudioChannel = 'me' | 'them';

export interface RecordingState {
  readonly callId: string;
  readonly appId: string | null;
  readonly appName: string | null;
  /** Milliseconds since the epoch. */
  readonly startedAt: number;
  /** It began by itself, because of a call. */
  readonly auto: boolean;
  readonly source: RecordingOrigin;
  readonly kind?: 'meeting';
  readonly capture: CaptureKind;
  /** Why a call is recorded without its other side. */
  readonly hint?: 'system-audio-denied';
  /** Whether phrases appear while it runs, or only how loud it is. */
  readonly live: 'text' | 'levels';
}

/** A phrase heard while the recording runs. Nothing of these is kept with the call. */
export interface LiveSegment {
  readonly id: string;
  readonly channel: AudioChannel;
  /** Seconds from the start of the recording. */
  readonly start: number;
  readonly end: number;
  readonly text: string;
}

export const PERMISSION_VALUES = ['granted', 'denied', 'prompt', 'unsupported'] as const;
/** Prompt: not asked yet. Unsupported: the system has no such permission, or doesn't tell. */
export type PermissionValue = (typeof PERMISSION_VALUES)[number];

export type CapturePermission = 'microphone' | 'systemAudio';
export type CapturePermissions = Readonly<Record<CapturePermission, PermissionValue>>;

export const UNSUPPORTED_PERMISSIONS: CapturePermissions = {
  microphone: 'unsupported',
  systemAudio: 'unsupported',
};
