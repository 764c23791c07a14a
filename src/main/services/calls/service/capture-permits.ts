import {
  type CapturePermission,
  type CapturePermissions,
  UNSUPPORTED_PERMISSIONS,
} from '../../../../domain/calls/recording.ts';
import type { CaptureAccess } from './service-parts.ts';

const READ_TIMEOUT_MS = 5000;

/** What the system allows to be recorded, as last heard. A slow answer never replaces a newer one. */
export class CapturePermits {
  readonly #capture: CaptureAccess;
  #current = UNSUPPORTED_PERMISSIONS;
  #asked = 0;
  #applied = 0;

  constructor(capture: CaptureAccess) {
    this.#capture = capture;
  }

  get current(): CapturePermissions {
    return this.#current;
  }

  /** Waits a while at most, and never fails: what was last heard stays. */
  async refresh(): Promise<void> {
    this.#asked += 1;
    const number = this.#asked;
    let timer: NodeJS.Timeout | undefined;
    const late = new Promise<null>(resolve => {
      timer = setTimeout(resolve, READ_TIMEOUT_MS, null).unref();
    });
    const read = Promise.try(() => this.#capture.permissions()).catch(() => null);
    const answer = await Promise.race([read, late]);
    clearTimeout(timer);
    if (answer && number > this.#applied) this.#apply(answer, number);
  }

  /** The system may ask the user. */
  async request(permission: CapturePermission): Promise<void> {
    const answer = await this.#capture.request(permission);
    this.#asked += 1;
    this.#apply(answer, this.#asked);
  }

  #apply(answer: CapturePermissions, number: number): void {
    this.#current = answer;
    this.#applied = number;
  }
}
