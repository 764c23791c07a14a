/** How a failed call to the recordings side is shown, and what its caller goes on with. */
import type { Toasts } from '../app/toasts.ts';
import { reportTranscriptionError } from './report-transcription-error.ts';

/** Given what went wrong. A screen that shows a failure in place hands in its own. */
export type OnFailure = (error: unknown) => void;

export class CallFailures {
  readonly #toasts: Toasts;

  constructor(toasts: Toasts) {
    this.#toasts = toasts;
  }

  readonly report: OnFailure = error => reportTranscriptionError(this.#toasts, error);

  async guarded<Value, Fallback>(
    promise: Promise<Value>,
    fallback: Fallback,
    onFailure: OnFailure = this.report,
  ): Promise<Value | Fallback> {
    try {
      return await promise;
    } catch (error) {
      onFailure(error);
      return fallback;
    }
  }

  /** Answers whether it went well. */
  succeeded(promise: Promise<unknown>, onFailure?: OnFailure): Promise<boolean> {
    return this.guarded(
      promise.then(() => true),
      false,
      onFailure,
    );
  }
}
