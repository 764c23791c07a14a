/**
 * The application of one computer as a window shows it: its state, and the controllers that change
 * it. A new feature brings its controller as one more member here, built over the same `deps`.
 */
import { parsePeerProjectPath } from '../../domain/computers/peers.ts';
import type { DesktopRelease } from '../../domain/updates/release-feed.ts';
import type { WindowApi } from '../../shared/ports-api.ts';
import type { WebTabsApi } from '../../shared/web-tabs.ts';
import { AuthController, type WebSession } from '../account/auth-controller.ts';
import { BrowserTabMemory } from '../browser/browser-tab-memory.ts';
import { DraftAnnotations } from '../browser/draft-annotations.ts';
import { NO_WEB_TABS } from '../browser/no-web-tabs.ts';
import type { AudioCapture } from '../calls/browser/audio-capture.ts';
import { CallsController } from '../calls/calls-controller.ts';
import type { MediaDecoder } from '../calls/media/media-decoder.ts';
import { TranscriptionController } from '../calls/transcription-controller.ts';
import { ChatHistory } from '../chats/chat-history.ts';
import { ChatsController } from '../chats/chats-controller.ts';
import { DraftStore } from '../chats/draft-store.ts';
import { TurnGitChanges } from '../chats/turn-git-changes.ts';
import { ComposerActions, type ComposerActionsDeps } from '../composer/composer-actions.ts';
import { QueueController } from '../composer/queue-controller.ts';
import { openPeerChat } from '../computers/open-peer-chat.ts';
import { PeerSources } from '../computers/peer-sources.ts';
import { PeersController } from '../computers/peers-controller.ts';
import { ConnectorsController } from '../connectors/connectors-controller.ts';
import { DecisionsController } from '../decisions/decisions-controller.ts';
import { FileActions } from '../files/file-actions.ts';
import { FolderGrants } from '../files/folder-grants.ts';
import { KnowledgeController } from '../knowledge/knowledge-controller.ts';
import { ModelLink } from '../models/model-link.ts';
import { OnboardingController } from '../onboarding/onboarding-controller.ts';
import type { AppPorts } from '../ports/app-ports.ts';
import type { Capabilities } from '../ports/capabilities.ts';
import { openExternalUrl } from '../ports/external-links.ts';
import { createWindowApi } from '../ports/window-api.ts';
import { ProjectsController } from '../projects/projects-controller.ts';
import { SandboxController } from '../sandbox/sandbox-controller.ts';
import { ScheduledController } from '../schedules/scheduled-controller.ts';
import { ServerSchedulesController } from '../schedules/server-schedules-controller.ts';
import { SearchController } from '../search/search-controller.ts';
import { CloudActionQuotes } from '../servers/cloud-action-quotes.ts';
import { ServersController } from '../servers/servers-controller.ts';
import {
  type BrowserNotifications,
  NotificationsController,
} from '../settings/notifications-controller.ts';
import { SettingsController } from '../settings/settings-controller.ts';
import type { SettingsSectionId } from '../settings/settings-sections.ts';
import type { EditedSkill } from '../skills/edited-skill.ts';
import { SkillDraftSlot } from '../skills/skill-draft-slot.ts';
import { ChatSettingsController } from '../tasks/chat-settings-controller.ts';
import { DraftPlacement } from '../tasks/draft-placement.ts';
import { TaskSetup } from '../tasks/task-setup.ts';
import { UpdatesController } from '../updates/updates-controller.ts';
import { WorkspaceGit } from '../workspace/changes/workspace-git.ts';
import { ChatWorkspaceMemory } from '../workspace/chat-workspace-memory.ts';
import { FileDraftStore } from '../workspace/file-draft-store.ts';
import { OpenFiles } from '../workspace/open-files.ts';
import { WorkspaceController } from '../workspace/workspace-controller.ts';
import { type AppState, INITIAL_APP_STATE } from './app-state.ts';
import { AppStore } from './app-store.ts';
import type { AppShell, ControllerDeps } from './controller-deps.ts';
import { type NavigationEntry, NavigationHistory } from './navigation-history.ts';
import { OptimisticRunner } from './optimistic-runner.ts';
import { PortEventRouter } from './port-event-router.ts';
import { startApp } from './start-app.ts';
import { Toasts } from './toasts.ts';
import type { AppView, UiState } from './ui-state.ts';

export interface AppCoreOptions {
  readonly capabilities: Capabilities;
  /** Of the application behind the screens. A host may tell it late, and another one later. */
  readonly version: () => string;
  readonly initialState?: AppState;
  /** The window around the page, if it has one of its own. */
  readonly window?: Partial<WindowApi>;
  /** How the window shows pages of the web, if it can. */
  readonly webTabs?: WebTabsApi | undefined;
  /** How a page in a browser signs in and out at its host. */
  readonly webSession?: WebSession;
  /** How the browser around the page shows notices. */
  readonly browserNotifications?: BrowserNotifications | undefined;
  /** Tells which installers of the desktop application there are. */
  readonly desktopRelease?: () => Promise<DesktopRelease>;
  /** The window's own application, when this one is of another computer that is driven from it. */
  readonly home?: AppCore;
  /** How the page reads the sound of files that become calls, if it can. */
  readonly mediaDecoder?: MediaDecoder;
  /** How the page itself records calls. */
  readonly audioCapture?: AudioCapture;
  /** What the user has begun to write, where it outlives this application. */
  readonly drafts?: DraftStore;
  /** How what the user has written leaves, where no chat of this computer takes it. */
  readonly sendDraft?: ComposerActionsDeps['sendLocal'];
}

export class AppCore {
  readonly ports: AppPorts;
  readonly shell: AppShell;
  readonly capabilities: Capabilities;
  readonly window: WindowApi;
  readonly webTabs: WebTabsApi;
  readonly browserNotifications: BrowserNotifications | undefined;
  readonly store: AppStore;
  readonly optimistic: OptimisticRunner;
  readonly toasts: Toasts;
  readonly drafts: DraftStore;
  readonly history: ChatHistory;
  readonly fileActions: FileActions;
  readonly folderGrants: FolderGrants;
  readonly workspace: WorkspaceController;
  readonly openFiles: OpenFiles;
  /** By the computer whose files they are. */
  readonly #fileDrafts = new Map<string, FileDraftStore>();
  readonly browserTabs = new BrowserTabMemory();
  readonly annotations: DraftAnnotations;
  readonly #workspacePerChat: ChatWorkspaceMemory;
  readonly auth: AuthController;
  readonly sandbox: SandboxController;
  readonly updates: UpdatesController;
  readonly notifications: NotificationsController;
  readonly settings: SettingsController;
  readonly projects: ProjectsController;
  readonly connectors: ConnectorsController;
  readonly servers: ServersController;
  readonly peers: PeersController;
  readonly sources: PeerSources;
  readonly knowledge: KnowledgeController;
  readonly skillDraft = new SkillDraftSlot<string, EditedSkill>();
  readonly chatQueue: QueueController;
  readonly composerActions: ComposerActions;
  readonly chats: ChatsController;
  readonly cloudActions: CloudActionQuotes;
  readonly turnChanges: TurnGitChanges;
  readonly workspaceGit: WorkspaceGit;
  readonly chatSettings: ChatSettingsController;
  readonly draft: DraftPlacement;
  readonly modelLink: ModelLink;
  readonly taskSetup: TaskSetup;
  readonly decisions: DecisionsController;
  readonly onboarding: OnboardingController;
  readonly search: SearchController;
  readonly scheduled: ScheduledController;
  readonly serverSchedules: ServerSchedulesController;
  readonly transcription: TranscriptionController;
  readonly calls: CallsController;
  readonly navigation: NavigationHistory;
  readonly #version: () => string;
  readonly #desktopRelease: AppCoreOptions['desktopRelease'];
  readonly #home: AppCore | undefined;
  readonly #events: PortEventRouter;
  #disposed = false;

  /** Loads nothing yet: that is what `start` does. */
  constructor(ports: AppPorts, shell: AppShell, options: AppCoreOptions) {
    this.ports = ports;
    this.shell = shell;
    this.capabilities = options.capabilities;
    this.#version = options.version;
    this.#desktopRelease = options.desktopRelease;
    this.#home = options.home;
    this.window = createWindowApi(options.capabilities, options.window);
    this.webTabs = options.webTabs ?? NO_WEB_TABS;
    this.browserNotifications = options.browserNotifications;
    this.store = new AppStore(options.initialState ?? INITIAL_APP_STATE);
    this.drafts = options.drafts ?? new DraftStore();
    this.optimistic = new OptimisticRunner(this.store);
    this.toasts = new Toasts(this.store);
    this.history = new ChatHistory(this.store, ports.agent);
    const deps = this.#controllerDeps();
    this.fileActions = new FileActions(deps);
    this.annotations = new DraftAnnotations({ ...deps, fileActions: this.fileActions });
    this.workspace = new WorkspaceController(deps);
    this.openFiles = new OpenFiles(this.store);
    this.#workspacePerChat = new ChatWorkspaceMemory(this.store, this.browserTabs);
    this.auth = new AuthController(deps, options.webSession);
    this.sandbox = new SandboxController(deps);
    this.updates = new UpdatesController(deps);
    this.notifications = new NotificationsController(deps, this.browserNotifications);
    this.settings = new SettingsController(deps);
    this.decisions = new DecisionsController(deps);
    this.onboarding = new OnboardingController(deps);
    this.search = new SearchController(deps);
    this.projects = new ProjectsController(deps);
    this.connectors = new ConnectorsController(deps);
    this.servers = new ServersController(ports.remote, this.optimistic);
    this.peers = new PeersController(deps);
    this.sources = new PeerSources(this.store);
    this.scheduled = new ScheduledController({ ...deps, sources: this.sources });
    this.serverSchedules = new ServerSchedulesController(deps);
    this.knowledge = new KnowledgeController(deps);
    this.chatQueue = new QueueController(deps);
    this.chats = new ChatsController({
      ...deps,
      sendQueuedNow: (chatId, messageId) => this.chatQueue.sendQueuedNow(chatId, messageId),
    });
    this.cloudActions = new CloudActionQuotes({
      store: this.store,
      servers: this.servers,
      run: ({ chatId, action, messageId }) =>
        action === 'fork'
          ? this.chats.forkChat(chatId, messageId)
          : this.chats.duplicateChat(chatId),
    });
    this.turnChanges = new TurnGitChanges(folder => ports.workspace.changes(folder));
    this.workspaceGit = new WorkspaceGit({
      ...deps,
      sendTo: (chatId, text) => this.chats.sendTo(chatId, text),
    });
    this.draft = new DraftPlacement(deps);
    this.modelLink = new ModelLink(deps);
    this.taskSetup = new TaskSetup(deps);
    this.chatSettings = new ChatSettingsController({
      ...deps,
      sendKeepingDraft: text => this.chats.send(text, [], true),
      retainCreations: chats => this.chats.retainCreations(chats),
      isUnmade: chatId => this.chats.isUnmade(chatId),
      draftModelPicked: () => this.draft.draftModelPicked(),
    });
    this.folderGrants = new FolderGrants({
      ...deps,
      reloadSettings: () => this.settings.reload(),
      reloadChats: () => this.chatSettings.reloadChats(),
      disposed: () => this.#disposed,
    });
    this.composerActions = new ComposerActions({
      ...deps,
      disposed: () => this.#disposed,
      sendLocal:
        options.sendDraft ??
        ((text, attachments, now) =>
          now ? this.chats.sendNow(text, attachments) : this.chats.send(text, attachments)),
    });
    const { capabilities, mediaDecoder, audioCapture } = options;
    this.transcription = new TranscriptionController({ ...deps, capabilities, audioCapture });
    this.calls = new CallsController({
      ...deps,
      capabilities,
      mediaDecoder,
      openCall: id => this.transcription.openCall(id),
    });
    this.#events = new PortEventRouter({
      ...deps,
      chats: this.chats,
      chatSettings: this.chatSettings,
      updates: this.updates,
      workspace: this.workspace,
      peers: this.peers,
      transcription: this.transcription,
    });
    this.navigation = new NavigationHistory(this.store, entry => this.#goTo(entry));
    this.navigation.start();
  }

  get version(): string {
    return this.#version();
  }

  get disposed(): boolean {
    return this.#disposed;
  }

  start(): Promise<void> {
    const { store, ports, toasts, settings } = this;
    return startApp({
      store,
      ports,
      toasts,
      settings,
      draft: this.draft,
      modelLink: this.modelLink,
      onboarding: this.onboarding,
      peers: this.peers,
      transcription: this.transcription,
      events: this.#events,
      disposed: () => this.#disposed,
    });
  }

  patchUi(change: Partial<UiState>): void {
    this.store.patch(({ ui }) => ({ ui: { ...ui, ...change } }));
  }

  /** The unsaved edits of this computer's files, or of another one's that this window shows. */
  fileDraftStoreFor(deviceId = 'home'): FileDraftStore {
    const store = this.#fileDrafts.get(deviceId) ?? new FileDraftStore();
    this.#fileDrafts.set(deviceId, store);
    return store;
  }

  async desktopRelease(): Promise<DesktopRelease> {
    if (!this.#desktopRelease) throw new Error('downloads-unavailable');
    return this.#desktopRelease();
  }

  /** Opens a page in the system's browser; answers whether it did, and says so if not. */
  openExternal(url: string): Promise<boolean> {
    return openExternalUrl(this, url);
  }

  /**
   * Shows a page, and on it the thing of that id. These pages are of all computers together: the
   * window's own application has them, and another one that is shown gives way.
   */
  showView(view: AppView, destination: string | null = null): void {
    if (this.#home) {
      this.#home.showView(view, destination);
      return;
    }
    this.patchUi({ view, projectPath: null, destination });
    this.#leavePeer();
  }

  /** Shows the draft of a new task, whatever covers it now. */
  newTask(): void {
    this.#leavePeer();
    this.patchUi({ settingsOpen: false, searchOpen: false });
    this.chats.newChat();
  }

  /** The list of calls, which is of this computer, too. */
  showTranscription(): void {
    if (this.#home) {
      this.#home.showTranscription();
      return;
    }
    this.transcription.show();
    this.#leavePeer();
  }

  /** A chat of another computer. One on a server that is known here opens as a chat of this one. */
  openPeerChat(deviceId: string, chatId: string): Promise<void> {
    const { peers, chats } = this;
    return openPeerChat({ ...this.#controllerDeps(), peers, chats }, deviceId, chatId);
  }

  /** The page has brought it into view. By then the user may have asked for another. */
  destinationShown(id: string): void {
    if (this.store.get().ui.destination === id) this.patchUi({ destination: null });
  }

  openSearch(): void {
    if (this.#home) {
      this.#home.openSearch();
      return;
    }
    this.#leavePeer();
    this.patchUi({ searchOpen: true, settingsOpen: false });
    this.peers.prefetch(true);
  }

  closeSearch(): void {
    this.patchUi({ searchOpen: false, chatSearch: '' });
    void this.search.searchMessages('');
    void this.sources.search('');
  }

  openSettings(settingsSection: SettingsSectionId = 'account'): void {
    this.patchUi({ settingsOpen: true, settingsSection });
  }

  closeSettings(): void {
    this.patchUi({ settingsOpen: false });
  }

  /** The store is last: every other step may still write to it. */
  dispose(): void {
    if (this.#disposed) return;
    this.auth.dispose();
    this.#disposed = true;
    this.chats.dispose();
    this.chatQueue.dispose();
    this.draft.dispose();
    this.modelLink.dispose();
    this.chatSettings.dispose();
    this.sources.dispose();
    this.optimistic.dispose();
    this.#workspacePerChat.dispose();
    this.history.dispose();
    this.onboarding.dispose();
    this.search.dispose();
    this.transcription.dispose();
    this.calls.dispose();
    this.navigation.dispose();
    this.peers.stop();
    this.#events.stop();
    this.connectors.dispose();
    this.settings.dispose();
    this.decisions.dispose();
    this.updates.dispose();
    this.toasts.dispose();
    this.store.dispose();
  }

  #controllerDeps(): ControllerDeps {
    return {
      store: this.store,
      optimistic: this.optimistic,
      ports: this.ports,
      shell: this.shell,
      toasts: this.toasts,
      drafts: this.drafts,
      history: this.history,
      localPlace: this.capabilities.localPlace,
      patchUi: change => this.patchUi(change),
      patchSettings: change => this.settings.patchSettings(change),
      flushSettings: () => this.settings.flushSettings({ throwOnError: true }),
      updateTaskSettings: (change, chatId) => this.chatSettings.updateTaskSettings(change, chatId),
      ensureDraftModel: options => this.draft.ensureDraftModel(options),
      ensureDraftPlace: () => void this.draft.ensureDraftPlace(),
      reloadProjectHomes: () => this.chatSettings.reloadProjectHomes(),
      selectChat: chatId => this.chats.selectChat(chatId),
      newChat: projectKey => this.chats.newChat(projectKey),
      claimNavigation: () => this.navigation.claim(),
    };
  }

  /** Shows a place again, for back and forward. */
  #goTo({ view, projectPath, chatId, peer }: NavigationEntry): void {
    if (peer) {
      this.peers.openChat(peer.deviceId, peer.chatId);
      return;
    }
    const deviceId = parsePeerProjectPath(projectPath ?? '')?.deviceId ?? null;
    if (deviceId !== this.store.get().peers.selected) this.peers.select(deviceId);
    this.store.patch(({ ui, peers, activeChatId }) => ({
      activeChatId: view === 'task' ? chatId : activeChatId,
      peers: { ...peers, active: null },
      ui: { ...ui, view, projectPath, destination: null },
    }));
    if (view === 'task') this.chats.selectChat(chatId);
  }

  #leavePeer(): void {
    if (this.store.get().peers.selected !== null) this.peers.select(null);
  }
}
