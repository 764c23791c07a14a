/** What a page does itself for a recording. On the desktop the main process captures the sound. */
import type { PermissionValue, RecordingRequest } from '../../domain/calls/recording.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { CallFailures } from './call-failures.ts';

interface RecordingDeps extends Pick<ControllerDeps, 'store' | 'ports' | 'toasts'> {
  readonly failures: CallFailures;
}

export type MicrophonePermission = Exclude<PermissionValue, 'prompt'>;

export class BrowserRecording {
  readonly #core: RecordingDeps;

  constructor(core: RecordingDeps) {
    this.#core = core;
  }

  /** Answers whether a recording has begun. */
  async start(_kind: RecordingRequest): Promise<boolean> {
    this.#core.toasts.toastKey('transcription.error.noCapture', 'error');
    return false;
  }

  async stop(discard: boolean): Promise<void> {
    const { failures, ports } = this.#core;
    await failures.guarded(ports.transcription.stopRecording(discard), undefined);
  }

  observeLevels(me: number, them: number): void {
    this.#core.store.patch({ transcriptionLevels: { me, them } });
  }

  /** Tells at once, and again with each change. Gives the function that ends the watch. */
  watchMicrophone(listener: (permission: PermissionValue) => void): () => void {
    listener('unsupported');
    return () => {};
  }

  async requestMicrophone(): Promise<MicrophonePermission> {
    return 'unsupported';
  }
}
