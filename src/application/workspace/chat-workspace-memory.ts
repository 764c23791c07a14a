/** Every chat finds the panel beside it as it was left. */
import type { AppState } from '../app/app-state.ts';
import type { AppStore } from '../app/app-store.ts';
import type { UiState } from '../app/ui-state.ts';
import type { BrowserTabMemory } from '../browser/browser-tab-memory.ts';
import { draftKeyOf } from '../chats/draft-store.ts';

const WORKSPACE_MEMORY_CHATS = 200;

type WorkspaceView = Pick<UiState, 'workspaceOpen' | 'workspaceTab' | 'workspaceExpanded'>;

interface Shown {
  readonly key: string;
  readonly chats: AppState['chats'];
  readonly view: WorkspaceView;
}

export class ChatWorkspaceMemory {
  readonly #store: AppStore;
  readonly #browserTabs: BrowserTabMemory;
  /** Those left last come last. */
  readonly #views = new Map<string, WorkspaceView>();
  readonly #stop: () => void;

  constructor(store: AppStore, browserTabs: BrowserTabMemory) {
    this.#store = store;
    this.#browserTabs = browserTabs;
    this.#stop = store.select(shownIn, (now, before) => this.#follow(now, before), sameShown);
  }

  dispose(): void {
    this.#stop();
  }

  #follow(now: Shown, before: Shown): void {
    if (now.key === before.key) return;
    if (isDraftSent(now, before)) {
      this.#handOverFiles(now.key);
      this.#browserTabs.handOver(before.key, now.key);
      return;
    }
    this.#remember(before);
    // Whoever goes to a chat in order to show a pane of it has the last word.
    if (!sameView(now.view, before.view)) return;
    const closed = { ...now.view, workspaceOpen: false, workspaceExpanded: false };
    const view = this.#views.get(now.key) ?? closed;
    if (!sameView(view, now.view)) this.#store.patch(({ ui }) => ({ ui: { ...ui, ...view } }));
  }

  /** What was open beside the new task stays open beside its chat. */
  #handOverFiles(chatKey: string): void {
    this.#store.patch(({ ui }) => {
      const { [draftKeyOf(null)]: tabs, ...others } = ui.openFiles;
      return tabs ? { ui: { ...ui, openFiles: { ...others, [chatKey]: tabs } } } : {};
    });
  }

  #remember({ key, view }: Shown): void {
    this.#views.delete(key);
    this.#views.set(key, view);
    const [oldest] = this.#views.keys();
    if (this.#views.size > WORKSPACE_MEMORY_CHATS && oldest !== undefined) {
      this.#views.delete(oldest);
    }
  }
}

function shownIn({ activeChatId, chats, ui }: AppState): Shown {
  const { workspaceOpen, workspaceTab, workspaceExpanded } = ui;
  return {
    key: draftKeyOf(activeChatId),
    chats,
    view: { workspaceOpen, workspaceTab, workspaceExpanded },
  };
}

/** The new task has become a chat: it is the same task, and its panel stays. */
function isDraftSent(now: Shown, before: Shown): boolean {
  const knows = ({ chats }: Shown) => chats.some(({ id }) => id === now.key);
  return before.key === draftKeyOf(null) && knows(now) && !knows(before);
}

function sameShown(a: Shown, b: Shown): boolean {
  return a.key === b.key && a.chats === b.chats && sameView(a.view, b.view);
}

function sameView(a: WorkspaceView, b: WorkspaceView): boolean {
  return (
    a.workspaceOpen === b.workspaceOpen &&
    a.workspaceTab === b.workspaceTab &&
    a.workspaceExpanded === b.workspaceExpanded
  );
}
