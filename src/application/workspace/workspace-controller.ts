/**
 * Opens the panel beside a task and brings one of its panes forward. What a pane shall do then is a
 * request in the state, on which it acts at every new number.
 */
import type { ShowPart } from '../../domain/chats/message-parts.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { ChangedFileRef, UiState } from '../app/ui-state.ts';
import type { WorkspaceTab } from './workspace-tabs.ts';

type WorkspaceDeps = Pick<ControllerDeps, 'store' | 'selectChat'>;

export class WorkspaceController {
  readonly #core: WorkspaceDeps;

  constructor(core: WorkspaceDeps) {
    this.#core = core;
  }

  /** Closes the panel when that pane, or without one any, is on the screen. */
  toggleWorkspace(tab?: WorkspaceTab): void {
    const { ui } = this.#core.store.get();
    const isShown = ui.workspaceOpen && ui.view === 'task';
    if (!isShown || (tab && tab !== ui.workspaceTab)) {
      this.openWorkspaceTab(tab ?? ui.workspaceTab);
    } else {
      this.closeWorkspace();
    }
  }

  openWorkspaceTab(tab: WorkspaceTab): void {
    this.#open(() => ({ workspaceTab: tab }));
  }

  closeWorkspace(): void {
    this.#patchUi(() => ({ workspaceOpen: false, workspaceExpanded: false }));
  }

  openWorkspaceFile(path: string, chatId: string): void {
    this.#core.selectChat(chatId);
    this.#open(({ fileRequest }) => ({
      workspaceTab: 'files',
      fileRequest: { path, chatId, seq: (fileRequest?.seq ?? 0) + 1 },
    }));
  }

  openGitChanges(chatId: string, file?: ChangedFileRef): void {
    this.#core.selectChat(chatId);
    this.#open(({ gitChangesRequest }) => ({
      workspaceTab: 'changes',
      workspaceExpanded: false,
      gitChangesRequest: {
        chatId,
        seq: (gitChangesRequest?.seq ?? 0) + 1,
        ...(file !== undefined && { file }),
      },
    }));
  }

  requestCommit(chatId: string, message: string): void {
    this.#core.selectChat(chatId);
    this.#open(({ commitRequest }) => ({
      workspaceTab: 'changes',
      workspaceExpanded: false,
      commitRequest: { chatId, message, seq: (commitRequest?.seq ?? 0) + 1 },
    }));
  }

  /** Shows a page beside the task. */
  openArtifact(url: string): void {
    const chatId = this.#core.store.get().activeChatId;
    this.#open(({ browserRequest }) => ({
      workspaceTab: 'browser',
      workspaceExpanded: false,
      browserRequest: { url, chatId, seq: (browserRequest?.seq ?? 0) + 1 },
    }));
  }

  /** What an agent points the user to. */
  showPart(chatId: string, { pane, path }: Pick<ShowPart, 'pane' | 'path'>): void {
    // It isn't built yet: to open it would only close what the user has open.
    if (pane === 'browser') return;
    if (pane === 'files' && path !== null) this.openWorkspaceFile(path, chatId);
    else this.openWorkspaceTab(pane);
  }

  #open(change: (ui: UiState) => Partial<UiState>): void {
    this.#patchUi(ui => ({
      workspaceOpen: true,
      view: 'task',
      projectPath: null,
      ...change(ui),
    }));
  }

  #patchUi(change: (ui: UiState) => Partial<UiState>): void {
    this.#core.store.patch(({ ui }) => ({ ui: { ...ui, ...change(ui) } }));
  }
}
