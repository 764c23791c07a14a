/** Back and forward between the places that the window showed. */
import type { PeerChat } from '../computers/peers-state.ts';
import type { AppState } from './app-state.ts';
import type { AppStore } from './app-store.ts';
import type { AppView } from './ui-state.ts';

export const NAVIGATION_BACK_MAX = 50;

export interface NavigationEntry {
  readonly view: AppView;
  readonly projectPath: string | null;
  readonly chatId: string | null;
  readonly peer: PeerChat | null;
}

export class NavigationHistory {
  readonly #store: AppStore;
  readonly #goTo: (entry: NavigationEntry) => void;
  /** The newest places are last. */
  readonly #back: NavigationEntry[] = [];
  readonly #forward: NavigationEntry[] = [];
  #current: NavigationEntry;
  #replaying = false;
  /** Rises with every navigation, so that a claim can tell that there was one. */
  #revision = 0;
  #disposed = false;
  #unsubscribe = () => {};

  constructor(store: AppStore, goTo: (entry: NavigationEntry) => void) {
    this.#store = store;
    this.#goTo = goTo;
    this.#current = navigationEntryOf(store.get());
  }

  start(): void {
    this.#unsubscribe = this.#store.select(
      navigationEntryOf,
      entry => this.track(entry),
      sameNavigationEntry,
    );
  }

  track(entry: NavigationEntry): void {
    if (this.#replaying || sameNavigationEntry(entry, this.#current)) return;
    this.#revision += 1;
    this.#back.push(this.#current);
    this.#back.splice(0, this.#back.length - NAVIGATION_BACK_MAX);
    this.#forward.length = 0;
    this.#current = entry;
    this.#publish();
  }

  /** Answers whether there was a place to show; those that no longer exist are passed over. */
  goBack(): boolean {
    return this.#step(this.#back, this.#forward);
  }

  goForward(): boolean {
    return this.#step(this.#forward, this.#back);
  }

  /**
   * For a controller that will select something when a call has answered: the check says whether
   * the user is still where they were, so that a late answer never pulls them away.
   */
  claim(): () => boolean {
    this.#revision += 1;
    const revision = this.#revision;
    const place = placeKey(this.#store.get());
    return () =>
      !this.#disposed && revision === this.#revision && place === placeKey(this.#store.get());
  }

  dispose(): void {
    this.#disposed = true;
    this.#revision += 1;
    this.#unsubscribe();
  }

  #step(from: NavigationEntry[], to: NavigationEntry[]): boolean {
    const entry = this.#takeExisting(from);
    if (entry) {
      this.#revision += 1;
      to.push(this.#current);
      this.#current = entry;
      this.#replay(entry);
    }
    this.#publish();
    return entry !== undefined;
  }

  #takeExisting(entries: NavigationEntry[]): NavigationEntry | undefined {
    let entry = entries.pop();
    while (entry && !exists(entry, this.#store.get())) entry = entries.pop();
    return entry;
  }

  #replay(entry: NavigationEntry): void {
    this.#replaying = true;
    try {
      this.#goTo(entry);
    } finally {
      this.#replaying = false;
      // What was shown in the end may be another place.
      this.#current = navigationEntryOf(this.#store.get());
    }
  }

  #publish(): void {
    const back = this.#back.length > 0;
    const forward = this.#forward.length > 0;
    this.#store.patch(({ ui }) =>
      ui.navigation.back === back && ui.navigation.forward === forward
        ? {}
        : { ui: { ...ui, navigation: { back, forward } } },
    );
  }
}

function navigationEntryOf({ ui, activeChatId, peers }: AppState): NavigationEntry {
  return {
    view: ui.view,
    projectPath: ui.view === 'project' ? ui.projectPath : null,
    chatId: ui.view === 'task' ? activeChatId : null,
    peer: ui.view === 'peer' ? peers.active : null,
  };
}

function sameNavigationEntry(a: NavigationEntry, b: NavigationEntry): boolean {
  return (
    a.view === b.view &&
    a.projectPath === b.projectPath &&
    a.chatId === b.chatId &&
    a.peer?.deviceId === b.peer?.deviceId &&
    a.peer?.chatId === b.peer?.chatId
  );
}

function navigationEntryKey({ view, projectPath, chatId, peer }: NavigationEntry): string {
  return JSON.stringify([view, projectPath, chatId, peer?.deviceId ?? null, peer?.chatId ?? null]);
}

function placeKey(state: AppState): string {
  const { settingsOpen, searchOpen } = state.ui;
  const entry = navigationEntryKey(navigationEntryOf(state));
  return JSON.stringify([entry, settingsOpen, searchOpen, state.peers.selected]);
}

function exists({ view, chatId, peer }: NavigationEntry, { chats, peers }: AppState): boolean {
  if (view === 'task' && chatId !== null) {
    return chats.some(chat => chat.id === chatId && !chat.deletedAt);
  }
  if (view === 'peer') return peers.state.devices.some(device => device.id === peer?.deviceId);
  return true;
}
