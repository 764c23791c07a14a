import type { SandboxImageState } from '../../../../domain/sandbox/sandbox-state.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { ServiceEmitter } from '../../log/service-emitter.ts';
import type { ResolvedRootfs } from './resolve-rootfs.ts';

type Resolve = (
  onProgress: (fraction: number) => void,
  signal: AbortSignal,
) => Promise<ResolvedRootfs>;

/** Brings the image once for all who need it, and tells how far it is. */
export class SandboxImageDownload {
  readonly #resolve: Resolve;
  readonly #changed: (state: SandboxImageState) => void;
  readonly #progress = new ServiceEmitter<number>();
  readonly #end = new AbortController();
  #fraction = 0;
  #running: Promise<ResolvedRootfs> | null = null;
  #ready: ResolvedRootfs | null = null;

  constructor(resolve: Resolve, changed: (state: SandboxImageState) => void) {
    this.#resolve = resolve;
    this.#changed = changed;
  }

  /** A failure reaches all who wait; the next call tries again. */
  async ensure(onProgress: (fraction: number) => void = () => {}): Promise<ResolvedRootfs> {
    this.#end.signal.throwIfAborted();
    if (this.#ready) {
      onProgress(1);
      return this.#ready;
    }
    this.#running ??= this.#start();
    const unsubscribe = this.#progress.subscribe(onProgress);
    onProgress(this.#fraction);
    try {
      return await this.#running;
    } finally {
      unsubscribe();
    }
  }

  /** For good. */
  dispose(): void {
    this.#end.abort(new Error('Application is closing'));
  }

  async #start(): Promise<ResolvedRootfs> {
    const { signal } = this.#end;
    this.#fraction = 0;
    this.#changed({ kind: 'checking' });
    try {
      const image = await this.#resolve(fraction => this.#report(fraction), signal);
      signal.throwIfAborted();
      this.#ready = image;
      this.#changed({ kind: 'ready' });
      return image;
    } catch (error) {
      signal.throwIfAborted();
      this.#changed({ kind: 'error', message: messageOf(error) });
      throw error;
    } finally {
      this.#running = null;
    }
  }

  #report(fraction: number): void {
    if (this.#end.signal.aborted) return;
    this.#fraction = fraction;
    this.#changed({ kind: 'downloading', progress: Math.round(fraction * 100) });
    this.#progress.emit(fraction);
  }
}
