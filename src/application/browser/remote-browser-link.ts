/**
 * Follows a browser that isn't in the window while somebody looks at it, and drives it. What is done is
 * aimed at the view on the screen: the browser refuses it when that has changed.
 */
import type {
  RemoteBrowserDeed,
  RemoteBrowserView,
} from '../../domain/browser/remote-browser-schema.ts';
import { Emitter } from '../../shared/emitter.ts';
import type { AppPorts } from '../ports/app-ports.ts';

const POLL_MS = 1000;

export interface RemoteBrowserState {
  /** The last that came, also while nobody looks. */
  readonly view: RemoteBrowserView | null;
  readonly failure: RemoteBrowserFailure | null;
  /** Something is being done, or the profile removed. */
  readonly busy: boolean;
  readonly loading: boolean;
}

export interface RemoteBrowserFailure {
  readonly of: 'browser' | 'profile';
  readonly error: unknown;
}

export class RemoteBrowserLink {
  readonly #remote: AppPorts['remote'];
  readonly #chatId: string;
  readonly #changes = new Emitter<void>();
  #state: RemoteBrowserState = { view: null, failure: null, busy: false, loading: false };
  /** Another one each time somebody begins to look, or stops: answers for an older one are dropped. */
  #sight: symbol | null = null;
  #asking: Promise<unknown> = Promise.resolve();
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(remote: AppPorts['remote'], chatId: string) {
    this.#remote = remote;
    this.#chatId = chatId;
  }

  get = (): RemoteBrowserState => this.#state;

  subscribe = (listener: () => void): (() => void) => this.#changes.subscribe(listener);

  /** Somebody looks. Gives the function that says that they have stopped. */
  watch(): () => void {
    const sight = Symbol('sight');
    this.#sight = sight;
    void this.#poll(sight);
    return () => {
      if (this.#sight !== sight) return;
      this.#sight = null;
      clearTimeout(this.#timer);
      this.#be({ loading: false });
    };
  }

  /** Answers whether it was done. Nothing is while something else is under way. */
  act(deed: RemoteBrowserDeed): Promise<boolean> {
    return this.#once('browser', async isWatched => {
      const { view } = this.#state;
      if (!view) return false;
      const { scope, instanceId, revision } = view;
      const next = await this.#remote.browserAction(this.#chatId, {
        ...deed,
        scope,
        instanceId,
        expectedRevision: revision,
      });
      if (isWatched()) this.#be({ view: next });
      return isWatched();
    });
  }

  removeProfile(): Promise<boolean> {
    return this.#once('profile', async isWatched => {
      const isRemoved = await this.#remote.removeBrowserProfile(this.#chatId);
      if (isRemoved && isWatched()) this.#be({ view: null });
      return isRemoved;
    });
  }

  fail(error: unknown): void {
    this.#be({ failure: { of: 'browser', error } });
  }

  async #once(
    of: RemoteBrowserFailure['of'],
    act: (isWatched: () => boolean) => Promise<boolean>,
  ): Promise<boolean> {
    const sight = this.#sight;
    if (!sight || this.#state.busy) return false;
    this.#be({ busy: true, failure: null });
    const isWatched = () => this.#sight === sight;
    try {
      // It may bring a newer view.
      await this.#asking;
      return isWatched() && (await act(isWatched));
    } catch (error) {
      if (isWatched()) this.#be({ failure: { of, error } });
      return false;
    } finally {
      this.#be({ busy: false });
    }
  }

  async #poll(sight: symbol): Promise<void> {
    if (!this.#state.busy) {
      if (!this.#state.view) this.#be({ loading: true });
      this.#asking = this.#ask(sight);
      await this.#asking;
    }
    if (this.#sight === sight) this.#timer = setTimeout(() => void this.#poll(sight), POLL_MS);
  }

  async #ask(sight: symbol): Promise<void> {
    try {
      const view = await this.#remote.browserView(this.#chatId);
      if (this.#sight === sight) this.#be({ view, failure: null, loading: false });
    } catch (error) {
      if (this.#sight !== sight) return;
      this.#be({ failure: { of: 'browser', error }, loading: false });
    }
  }

  #be(change: Partial<RemoteBrowserState>): void {
    this.#state = { ...this.#state, ...change };
    this.#changes.emit();
  }
}
