/** The sound that a page in a browser records: of another tab, and of the microphone. */
import type { AudioChannel, PermissionValue } from '../../../domain/calls/recording.ts';

export interface CaptureChoice {
  /** No tab is asked for. */
  readonly micOnly?: true;
  /** Without a tab the microphone alone will do. */
  readonly tabOptional?: true;
}

export interface AudioCapture {
  /** `onEnded` tells of an end that nobody here has asked for. */
  start(
    onChunk: (channel: AudioChannel, pcm: Uint8Array) => void,
    onEnded: () => void,
    choice?: CaptureChoice,
  ): Promise<{ readonly tab: boolean }>;
  /** How loud it is, from 0 to 1. */
  levels(): Readonly<Record<AudioChannel, number>>;
  /** Settles once the last sound was handed over. */
  stop(): Promise<void>;
  watchMicrophone(listener: (permission: PermissionValue) => void): () => void;
  requestMicrophone(): Promise<'granted' | 'denied'>;
}
