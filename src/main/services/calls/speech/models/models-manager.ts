/** The speech models of this computer: whether they are there, and their download. */
import { readFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { ModelsState } from '../../../../../domain/calls/local-engine.ts';
import { messageOf } from '../../../../../shared/unknown-values.ts';
import type { SpeechModels } from '../../service/service-parts.ts';
import { downloadError, type Fetch } from './download-model.ts';
import { MANIFEST_FILE } from './installed-models.ts';
import { type ModelsManifest, manifestDigest, modelPath } from './models-manifest.ts';
import { modelsRoot, type SyncEvent, syncModels, VERIFIED_MARK } from './sync-models.ts';

const PROGRESS_INTERVAL_MS = 250;

export interface ModelsManagerOptions {
  /** Holds the folders of all sets. */
  readonly folder: string;
  readonly manifest: ModelsManifest;
  readonly onState: (state: ModelsState) => void;
  readonly log: (line: string) => void;
  readonly retryDelay?: (attempt: number) => number;
  readonly fetch?: Fetch;
}

interface Run {
  readonly abort: AbortController;
  readonly done: Promise<void>;
}

export class ModelsManager implements SpeechModels {
  readonly #options: ModelsManagerOptions;
  readonly #total: number;
  #state: ModelsState;
  readonly #complete: boolean;
  #run: Run | null = null;
  #disposed = false;
  /** Bytes of the files that are finished, and of the one under way. */
  #finished = 0;
  #underWay = 0;
  #progressAt = Number.NEGATIVE_INFINITY;

  constructor(options: ModelsManagerOptions) {
    this.#options = options;
    const { manifest } = options;
    this.#total = manifest.files.reduce((sum, { size }) => sum + size, 0);
    const root = this.root();
    this.#complete = manifest.files.every(
      file => statSync(modelPath(root, file), { throwIfNoEntry: false })?.size === file.size,
    );
    const ready = this.#complete && isVerified(root, manifest);
    this.#state = { status: ready ? 'ready' : 'missing', total: this.#total };
  }

  state(): ModelsState {
    return this.#state;
  }

  root(): string {
    return modelsRoot(this.#options.folder, this.#options.manifest);
  }

  usable(): boolean {
    return this.#state.status === 'ready';
  }

  needsCheck(): boolean {
    return this.#complete && this.#state.status === 'missing';
  }

  distrust(): void {
    if (!this.usable()) return;
    // Without it the next start would trust them again.
    rmSync(join(this.root(), VERIFIED_MARK), { force: true });
    this.#set({ status: 'missing', total: this.#total });
  }

  async install(): Promise<void> {
    if (this.usable() || this.#disposed) return;
    const run = this.#run;
    if (run?.abort.signal.aborted) {
      // The pause still settles, and the user already wants to go on.
      await run.done;
      return this.install();
    }
    if (run) return run.done;
    const abort = new AbortController();
    const done = this.#download(abort.signal).finally(() => {
      this.#run = null;
    });
    this.#run = { abort, done };
    return done;
  }

  pause(): void {
    this.#run?.abort.abort();
  }

  dispose(): void {
    this.#disposed = true;
    this.pause();
  }

  async #download(signal: AbortSignal): Promise<void> {
    const { folder, manifest, retryDelay, fetch } = this.#options;
    const log = (line: string) => this.#options.log(`transcription models: ${line}`);
    const onEvent = (event: SyncEvent) => this.#follow(event);
    this.#finished = 0;
    this.#underWay = 0;
    this.#set(this.#downloading(false));
    try {
      await syncModels(folder, {
        manifest,
        signal,
        log,
        onEvent,
        prune: true,
        ...(retryDelay && { retryDelay }),
        ...(fetch && { fetch }),
      });
      this.#set({ status: 'ready', total: this.#total });
    } catch (error) {
      if (signal.aborted) {
        this.#set(this.#downloading(true));
      } else {
        log(`download failed: ${messageOf(error)}`);
        const { received, total } = this.#downloading(false);
        this.#set({ status: 'failed', error: downloadError(error), received, total });
      }
    }
  }

  #follow(event: SyncEvent): void {
    const { entry } = event;
    if (event.type === 'verified') {
      this.#finished += entry.size;
      this.#underWay = 0;
      this.#set(this.#downloading(false));
      return;
    }
    if (event.type === 'bytes') this.#underWay = event.bytes;
    if (event.type === 'checking' || event.bytes === entry.size) {
      this.#set({ status: 'verifying', total: this.#total });
    } else {
      this.#progress();
    }
  }

  #downloading(paused: boolean) {
    const received = this.#finished + this.#underWay;
    return { status: 'downloading', received, total: this.#total, paused } as const;
  }

  /** Changes with every piece that arrives, which nobody has to hear. */
  #progress(): void {
    this.#state = this.#downloading(false);
    const now = performance.now();
    if (now - this.#progressAt < PROGRESS_INTERVAL_MS) return;
    this.#set(this.#state);
  }

  #set(state: ModelsState): void {
    this.#state = state;
    this.#progressAt = performance.now();
    this.#options.onState(state);
  }
}

/** Whether every file was checked once, by this very list. */
function isVerified(root: string, manifest: ModelsManifest): boolean {
  try {
    const mark = readFileSync(join(root, VERIFIED_MARK), 'utf8').trim();
    const list = readFileSync(join(root, MANIFEST_FILE), 'utf8');
    return mark === manifestDigest(manifest) && list === JSON.stringify(manifest);
  } catch {
    return false;
  }
}
