import type { RouterModel } from '../../../domain/account/router-records.ts';
import { InFlight } from '../../../shared/single-flight.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { log } from '../log/log.ts';
import { ServiceEmitter } from '../log/service-emitter.ts';
import type { RouterClient } from '../router/router-client.ts';
import { RouterError } from '../router/router-error.ts';
import type { Store } from '../store/store.ts';
import {
  type Catalogue,
  readCatalogue,
  referencedModels,
  saveCatalogue,
} from './stored-catalogue.ts';

const MIN_INTERVAL = 30_000;
const EMPTY: Catalogue = { chat: [], transcription: [] };

export interface CatalogServiceOptions {
  readonly store: Store;
  /** Of the router to ask now. */
  readonly client: () => RouterClient;
  readonly key: () => string | undefined;
  /** Ends the sign-in whose key the router refused. */
  readonly onUnauthenticated: () => Promise<void>;
  readonly log?: (line: string) => void;
  readonly minIntervalMs?: number;
}

/** The models that the signed-in user can use. One that vanishes stays while something names it. */
export class CatalogService {
  readonly #options: CatalogServiceOptions;
  readonly #changes = new ServiceEmitter<readonly RouterModel[]>();
  /** By router key: who signs in doesn't wait for the answer to who was signed in before. */
  readonly #refreshes = new InFlight<void>();
  #catalogue: Catalogue;
  /** By a clock that nobody can set back. */
  #lastRefresh = Number.NEGATIVE_INFINITY;
  /** Moves when the answers under way no longer count. */
  #generation = 0;
  #disposed = false;

  constructor(options: CatalogServiceOptions) {
    this.#options = options;
    this.#catalogue = readCatalogue(options.store);
  }

  list(): readonly RouterModel[] {
    return this.#catalogue.chat;
  }

  /** The models that turn speech into text; no task can use them. */
  transcriptionModels(): readonly RouterModel[] {
    return this.#catalogue.transcription;
  }

  /** Listeners are given the models of `list`. */
  subscribe(listener: (models: readonly RouterModel[]) => void): () => void {
    return this.#disposed ? () => {} : this.#changes.subscribe(listener);
  }

  /** Never fails: whatever happens, there is a list. Unless forced, it asks only now and then. */
  async refresh(force = false): Promise<readonly RouterModel[]> {
    const key = this.#disposed ? undefined : this.#options.key();
    const passed = performance.now() - this.#lastRefresh;
    const recent = passed < (this.#options.minIntervalMs ?? MIN_INTERVAL);
    if (key && (force || !recent)) await this.#refreshes.run(key, () => this.#refresh(key));
    return this.list();
  }

  /** For a sign-out. What the profile keeps stays there for the next start. */
  clear(): void {
    if (this.#disposed) return;
    this.#overtake();
    this.#lastRefresh = Number.NEGATIVE_INFINITY;
    this.#catalogue = EMPTY;
    this.#changes.emit(this.list());
  }

  /** From here on the store is left alone, also by answers that come late. */
  dispose(): void {
    this.#disposed = true;
    this.#overtake();
    this.#changes.clear();
  }

  #overtake(): void {
    this.#generation += 1;
    this.#refreshes.forget();
  }

  async #refresh(key: string): Promise<void> {
    const generation = this.#generation;
    try {
      const models = await this.#options.client().models(key, { includeTranscription: true });
      const keyNow = this.#options.key();
      // Without a key the sign-in has expired: the same user will be back.
      if (generation === this.#generation && (!keyNow || keyNow === key)) this.#take(models);
    } catch (error) {
      if (generation !== this.#generation || this.#options.key() !== key) return;
      await this.#handle(error).catch(failure => this.#report(failure));
    }
  }

  #take(models: readonly RouterModel[]): void {
    const { store } = this.#options;
    const [transcription, chat] = partition(models, model => model.kind === 'transcription');
    const offered = new Set(chat.map(model => model.id));
    const referenced = referencedModels(store);
    const vanished = this.list()
      .filter(model => !offered.has(model.id) && referenced.has(model.id))
      .map(({ default: _, ...model }) => ({ ...model, available: false }));
    const catalogue = { chat: [...chat, ...vanished], transcription };
    saveCatalogue(store, catalogue);
    this.#catalogue = catalogue;
    this.#lastRefresh = performance.now();
    this.#changes.emit(this.list());
  }

  async #handle(error: unknown): Promise<void> {
    const refused = error instanceof RouterError && error.kind === 'unauthenticated';
    if (refused) await this.#options.onUnauthenticated();
    else this.#report(error);
  }

  #report(error: unknown): void {
    (this.#options.log ?? log)(`catalog refresh failed: ${messageOf(error)}`);
  }
}

function partition<T>(items: readonly T[], matches: (item: T) => boolean): [T[], T[]] {
  return [items.filter(matches), items.filter(item => !matches(item))];
}
