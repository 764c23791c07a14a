import { onTestFinished, vi } from 'vitest';
import {
  type CapturePermissions,
  UNSUPPORTED_PERMISSIONS,
} from '../../../src/domain/calls/recording.ts';
import type { TranscriptionEvent } from '../../../src/domain/calls/transcription-state.ts';
import type {
  CallCapture,
  CaptureHandlers,
  CaptureOptions,
  CaptureProcess,
} from '../../../src/main/services/calls/capture/call-capture.ts';
import {
  RecordingController,
  type RecordingControllerOptions,
} from '../../../src/main/services/calls/recording/recording-controller.ts';
import { CallStore } from '../../../src/main/services/calls/store/call-store.ts';
import { temporaryFolder } from '../temporary-folder.ts';

/** A computer whose sound the test makes up. */
export class WrittenCapture implements CallCapture {
  readonly available = true;
  holding: CaptureProcess[] = [];
  systemAudio: CapturePermissions['systemAudio'] = 'unsupported';
  /** What the next starts wait for, or fail with. */
  readonly obstacles: (() => Promise<void>)[] = [];
  /** Whom each start has listened to: processes, everything, or the microphone alone. */
  readonly heard: (readonly number[] | 'mic')[] = [];
  running = 0;
  #handlers: CaptureHandlers | null = null;

  processes = async () => this.holding;
  permissions = async () => ({ ...UNSUPPORTED_PERMISSIONS, systemAudio: this.systemAudio });
  request = this.permissions;

  async start(
    pids: readonly number[],
    handlers: CaptureHandlers,
    { micOnly }: CaptureOptions = {},
  ) {
    await this.obstacles.shift()?.();
    this.heard.push(micOnly ? 'mic' : pids);
    this.#handlers = handlers;
    this.running += 1;
    return {
      stop: async () => {
        this.running -= 1;
      },
    };
  }

  /** Both sides hear that much of nothing but one sample. */
  async hear(seconds: number): Promise<void> {
    for (let left = seconds; left > 0; left -= 1) {
      const pcm = new Uint8Array(new Int16Array(Math.min(left, 1) * 16_000).fill(1000).buffer);
      await Promise.all([this.#handlers?.pcm('me', pcm), this.#handlers?.pcm('them', pcm)]);
    }
  }

  end(reason: 'device-lost' | 'permission'): void {
    this.running -= 1;
    this.#handlers?.ended(reason);
  }

  dispose(): void {}
}

export async function startRecorder(options: Partial<RecordingControllerOptions> = {}) {
  const dir = temporaryFolder();
  const events: TranscriptionEvent[] = [];
  const emit = (event: TranscriptionEvent) => events.push(event);
  const log = vi.fn();
  const store = await CallStore.open({ dir, emit, log, now: Date.now });
  const ended = vi.fn();
  const recording = new RecordingController({
    store,
    emit,
    log,
    ended,
    now: Date.now,
    capture: new WrittenCapture(),
    os: 'linux',
    detect: true,
    detecting: () => true,
    closing: () => false,
    changed() {},
    language: () => 'en',
    liveMode: () => 'levels',
    modelsRoot: () => '',
    notifier: null,
    keepAwake: () => () => {},
    ...options,
  });
  onTestFinished(() => recording.dispose());
  return { recording, store, events, ended, log, dir };
}
