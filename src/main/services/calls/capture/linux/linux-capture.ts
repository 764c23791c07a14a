/** The sound of a computer with PulseAudio (or with PipeWire, which speaks its language). */
import {
  type CapturePermissions,
  UNSUPPORTED_PERMISSIONS,
} from '../../../../../domain/calls/recording.ts';
import {
  type CallCapture,
  type CaptureHandlers,
  type CaptureOptions,
  type CaptureProcess,
  type CaptureSession,
  noCapture,
} from '../call-capture.ts';
import { ancestorsOf } from './ancestors.ts';
import { LinuxSession } from './linux-session.ts';
import { isOnPath, runListing, soundStreams } from './listings.ts';
import { WindowTitles } from './window-titles.ts';

export interface LinuxCaptureOptions {
  readonly log: (line: string) => void;
  /** The process whose descendants are this application. */
  readonly ownPid?: number;
}

export class LinuxCapture implements CallCapture {
  readonly #log: (line: string) => void;
  readonly #ownPid: number;
  readonly #titles = new WindowTitles();

  constructor({ log, ownPid = process.pid }: LinuxCaptureOptions) {
    this.#log = log;
    this.#ownPid = ownPid;
    if (!this.available) {
      log(
        'transcription: parec/pactl are missing; capture unavailable. ' +
          'They come with: sudo apt install pulseaudio-utils',
      );
    }
  }

  /** The user may install them meanwhile. */
  get available(): boolean {
    return isOnPath('parec') && isOnPath('pactl');
  }

  async processes(): Promise<readonly CaptureProcess[]> {
    const streams = await soundStreams('source-outputs');
    // Not the same as nobody: that would end the recording of a call.
    if (!streams) throw new Error('pactl doesn’t tell who holds the microphone');
    const names = new Map<number, string>();
    for (const { pid, name } of streams) if (name && !names.has(pid)) names.set(pid, name);
    const found = await Promise.all(
      [...names].map(async ([pid, name]) => {
        // Our own windows are a browser, which may hold the microphone too.
        if (pid === this.#ownPid || (await ancestorsOf(pid)).includes(this.#ownPid)) return [];
        return [{ pid, name, bundleId: null, windowTitles: await this.#titles.of(pid) }];
      }),
    );
    return found.flat();
  }

  async permissions(): Promise<CapturePermissions> {
    const { code } = await runListing('pactl', ['info']);
    return code === 0
      ? { ...UNSUPPORTED_PERMISSIONS, microphone: 'granted' }
      : UNSUPPORTED_PERMISSIONS;
  }

  request(): Promise<CapturePermissions> {
    return this.permissions();
  }

  async start(
    pids: readonly number[],
    handlers: CaptureHandlers,
    { micOnly = false }: CaptureOptions = {},
  ): Promise<CaptureSession> {
    if (!this.available) return noCapture.start(pids, handlers);
    const session = new LinuxSession({ handlers, ownPid: this.#ownPid, log: this.#log });
    await session.start(micOnly ? null : pids);
    return session;
  }

  dispose(): void {}
}
