/**
 * Opens the panel beside a task and brings one of its panes forward. What a pane shall do then is a
 * request in the state, on which it acts at every new number.
 */
import type { ShowPart } from '../../domain/chats/message-parts.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { ChangedFileRef, UiState } from '../app/ui-state.ts';
import type { WorkspaceTab } from './workspace-tabs.ts';

type WorkspaceDeps = Pick<
  ControllerDeps,
  'store' | 'ports' | 'toasts' | 'patchUi' | 'selectChat' | 'claimNavigation'
>;
type ShownPart = Pick<ShowPart, 'pane' | 'path' | 'server'>;

export class WorkspaceController {
  readonly #core: WorkspaceDeps;

  constructor(core: WorkspaceDeps) {
    this.#core = core;
  }

  /** Closes the panel when that pane, or without one any, is on the screen. */
  toggleWorkspace(tab?: WorkspaceTab): void {
    const { ui } = this.#core.store.get();
    if (ui.view === 'peer') {
      // Of a chat that is followed on another computer there are only these, as dialogs.
      if (tab === 'changes') this.#core.patchUi({ peerChangesOpen: !ui.peerChangesOpen });
      if (tab === 'results') this.#core.patchUi({ peerResultsOpen: !ui.peerResultsOpen });
      return;
    }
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

  /** Shows a file of this computer as the page that it is. */
  async openPage(path: string): Promise<void> {
    const { ports, toasts } = this.#core;
    const url = await toasts.guarded(ports.files.previewUrl(path), null);
    if (url !== null) this.openArtifact(url);
  }

  /** What an agent points the user to. */
  showPart(chatId: string, { pane, path, server }: ShownPart): void {
    if (pane === 'files' && path !== null) this.openWorkspaceFile(path, chatId);
    else if (pane === 'browser' && server !== null) void this.#showServer(chatId, server);
    else this.openWorkspaceTab(pane);
  }

  /** Leaves the user alone who has gone elsewhere while its address was looked up. */
  async #showServer(chatId: string, name: string): Promise<void> {
    const { store, ports, toasts, claimNavigation } = this.#core;
    if (store.get().activeChatId !== chatId) return;
    const isStillThere = claimNavigation();
    const before = store.get().ui;
    const servers = await ports.servers.list(chatId).catch(() => []);
    if (!isStillThere() || !isSamePanel(before, store.get().ui)) return;
    const url = servers.find(server => server.name === name && server.url !== null)?.url;
    if (url) {
      this.openArtifact(url);
      return;
    }
    this.openWorkspaceTab('browser');
    toasts.toastKey('server.notRunning', 'info', { name });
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

function isSamePanel(one: UiState, other: UiState): boolean {
  return (
    one.workspaceOpen === other.workspaceOpen &&
    one.workspaceTab === other.workspaceTab &&
    one.workspaceExpanded === other.workspaceExpanded &&
    one.browserRequest === other.browserRequest
  );
}
