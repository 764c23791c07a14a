/** The files that are open beside each chat. The keys are those of the chats' drafts. */
import type { AppStore } from '../app/app-store.ts';
import {
  EMPTY_FILE_TABS,
  type FileTabs,
  tabsAfterClose,
  tabsAfterCloseMany,
  tabsAfterOpen,
  tabsAfterRetarget,
} from '../files/file-tabs.ts';

export class OpenFiles {
  readonly #store: AppStore;

  constructor(store: AppStore) {
    this.#store = store;
  }

  openFileTab(chatKey: string, path: string): void {
    this.#change(chatKey, tabs => tabsAfterOpen(tabs, path));
  }

  closeFileTab(chatKey: string, path: string): void {
    this.#change(chatKey, tabs => tabsAfterClose(tabs, path));
  }

  /** The preferred one becomes active if the active one is closed. */
  closeFileTabs(chatKey: string, paths: readonly string[], preferred?: string): void {
    this.#change(chatKey, tabs => tabsAfterCloseMany(tabs, paths, preferred));
  }

  /** Follows a file or folder that got another path, in every chat; null for one that was removed. */
  retargetFileTabs(from: string, to: string | null): void {
    this.#store.patch(({ ui }) => {
      const open = Object.entries(ui.openFiles).map(
        ([key, tabs]) => [key, tabsAfterRetarget(tabs, from, to)] as const,
      );
      return { ui: { ...ui, openFiles: Object.fromEntries(open) } };
    });
  }

  #change(chatKey: string, change: (tabs: FileTabs) => FileTabs): void {
    this.#store.patch(({ ui }) => {
      const tabs = ui.openFiles[chatKey] ?? EMPTY_FILE_TABS;
      const next = change(tabs);
      if (next === tabs) return {};
      return { ui: { ...ui, openFiles: { ...ui.openFiles, [chatKey]: next } } };
    });
  }
}
