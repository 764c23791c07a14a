/** Recorded calls: who speaks in them, and how their audio travels. */

/** Of all audio of calls, on its way and stored. */
export const SAMPLE_RATE = 16_000;

/** The most bytes of audio that a page hands over at once. */
export const TRANSCRIPTION_CHUNK_MAX = 1024 * 1024;

/** The user, a voice of the other side, or another person in the user's room. */
const SPEAKER_ID = /^(?:me|[sr]\d{1,3})$/;

/** Until the user names them. Voices of the other side and of the room get a number. */
export const DEFAULT_SPEAKER_NAMES = {
  ru: { me: 'Вы', other: 'Собеседник', room: 'В комнате' },
  en: { me: 'You', other: 'Speaker', room: 'In the room' },
} as const;

export function isSpeakerId(value: unknown): value is string {
  return typeof value === 'string' && SPEAKER_ID.test(value);
}

/** What of a recording tells how it was made. */
export interface RecordingSource {
  readonly capture?: CaptureKind;
  readonly kind?: string;
  readonly appName?: string | null;
  readonly source?: string;
}

export type CaptureKind = 'mic' | 'app' | 'tab' | 'system';

export function captureKindOf({ capture, kind, appName, source }: RecordingSource): CaptureKind {
  if (capture) return capture;
  if (kind === 'meeting') return 'mic';
  if (appName) return 'app';
  return source === 'browser' ? 'tab' : 'system';
}
