/** Whether this computer can transcribe by itself: its models and its strength. */
import type { TranscriptionError } from './transcription-errors.ts';

/** Sizes are bytes. */
export type ModelsState =
  | { readonly status: 'ready' | 'missing' | 'verifying'; readonly total: number }
  | {
      readonly status: 'downloading';
      readonly received: number;
      readonly total: number;
      readonly paused: boolean;
    }
  | {
      readonly status: 'failed';
      readonly error: TranscriptionError;
      readonly received: number;
      readonly total: number;
    }
  /** Provided: another service transcribes in this computer's place. */
  | { readonly status: 'provided' | 'unavailable' };

export type HardwareReason = 'memory' | 'cores' | 'avx2' | 'speed';

export interface HardwareVerdict {
  /** Weak: for any of the reasons. */
  readonly level: 'ok' | 'weak';
  readonly reasons: readonly HardwareReason[];
  readonly memoryGb: number;
  readonly cores: number;
  readonly arch: string;
  readonly appleSilicon: boolean;
  /** Null where it can't be told. */
  readonly avx2: boolean | null;
  /** Seconds of work for each second of audio; null until measured. */
  readonly rtf: number | null;
}
