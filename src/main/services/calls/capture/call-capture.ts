/** The sound of this computer, as its system gives it: who holds the microphone, and what is heard. */
import {
  type AudioChannel,
  type CapturePermission,
  type CapturePermissions,
  UNSUPPORTED_PERMISSIONS,
} from '../../../../domain/calls/recording.ts';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';

/** A process that holds the microphone. */
export interface CaptureProcess {
  readonly pid: number;
  readonly name: string;
  /** The identifier of its application on macOS. */
  readonly bundleId: string | null;
  /** Of the windows that can be seen. */
  readonly windowTitles: readonly string[];
}

/** Why a capture stopped by itself. */
export type CaptureEnd = 'device-lost' | 'permission' | 'error';

export interface CaptureHandlers {
  /**
   * Samples of 16 bits at 16 kHz. The capture holds its source back until this has settled, so that a
   * slow disk loses nothing.
   */
  pcm(channel: AudioChannel, bytes: Uint8Array): Promise<void>;
  ended(reason: CaptureEnd): void;
}

export interface CaptureOptions {
  /** Nothing of what the computer plays. */
  readonly micOnly?: boolean;
}

export interface CaptureSession {
  /** Settles when all that was heard has been handed over. Never fails. */
  stop(): Promise<void>;
}

export interface CallCapture {
  readonly available: boolean;
  /** Fails where it can't be told. */
  processes(): Promise<readonly CaptureProcess[]>;
  permissions(): Promise<CapturePermissions>;
  /** May ask the user. */
  request(permission: CapturePermission): Promise<CapturePermissions>;
  /** The other side is what these processes play; without any, all that the computer plays. */
  start(
    pids: readonly number[],
    handlers: CaptureHandlers,
    options?: CaptureOptions,
  ): Promise<CaptureSession>;
  dispose(): void;
}

export const noCapture: CallCapture = {
  available: false,
  processes: async () => [],
  permissions: async () => UNSUPPORTED_PERMISSIONS,
  request: async () => UNSUPPORTED_PERMISSIONS,
  async start() {
    throw new Error('capture-unavailable' satisfies TranscriptionError);
  },
  dispose() {},
};
