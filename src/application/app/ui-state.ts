/** What a window shows at the moment. Each screen adds the keys that it needs. */
import type { RevertPreview } from '../../domain/git/task-changes.ts';
import type { OnboardingStep } from '../../domain/onboarding/onboarding.ts';
import type { ManualUpdate, UpdateChannel } from '../../domain/updates/update-state.ts';
import type { FileTabs } from '../files/file-tabs.ts';
import type { SettingsSectionId } from '../settings/settings-sections.ts';
import type { TextKey, TextParams } from '../texts/translator.ts';
import type { WorkspaceTab } from '../workspace/workspace-tabs.ts';

export type AppView =
  /** The active chat, or the draft of a new task. */
  | 'task'
  | 'chats'
  | 'scheduled'
  | 'decisions'
  | 'transcription'
  /** A chat of another computer. */
  | 'peer'
  | 'project';

export interface Toast {
  readonly id: number;
  /** What to show; for a text of the catalogue its key, for a failure its message. */
  readonly text: string;
  readonly kind: ToastKind;
  /** The text of the catalogue to show, and the values of its placeholders. */
  readonly key?: TextKey;
  readonly params?: TextParams;
  readonly errorCode?: string;
  /** A failure: its text is found by its code and message. */
  readonly reported?: true;
}

export type ToastKind = 'info' | 'error';

/** What can stand open at the composer, one at a time. */
export type ComposerPopover =
  /** Where the task runs. */
  | 'execution'
  | 'project'
  | 'folders'
  | 'isolation'
  | 'network'
  | 'approvals'
  | 'agent'
  | 'context'
  | 'cost'
  | 'model';

/** What is open in the panel beside a chat: a command, a subagent, or a server by its name. */
export interface OpenActivity {
  readonly kind: 'task' | 'agent' | 'server';
  readonly id: string;
}

/** Asks the chat's page to show a message. The same message can be asked for again. */
interface MessageJump {
  readonly chatId: string;
  readonly messageId: string;
  readonly seq: number;
}

/** Asks the files pane to open a file. It takes the request away when it has. */
interface FileRequest {
  readonly path: string;
  readonly chatId: string;
  readonly seq: number;
}

/** Asks the browser pane to show a page. */
interface BrowserRequest {
  readonly url: string;
  /** The chat that was shown when it was asked for. */
  readonly chatId: string | null;
  readonly seq: number;
}

/** A file that has changed, by its folder of the task and its path in the repository. */
export interface ChangedFileRef {
  readonly folder: string;
  readonly path: string;
}

/** The file that stands open in a dialog over the window. */
export interface FilePreview {
  readonly path: string;
  /** It was opened to be edited. */
  readonly editing: boolean;
}

/** Asks the changes pane to show what has changed, or what has changed in one file. */
export interface GitChangesRequest {
  readonly chatId: string;
  readonly file?: ChangedFileRef;
  readonly seq: number;
}

/** Asks the changes pane to prepare a commit. */
export interface CommitRequest {
  readonly chatId: string;
  readonly message: string;
  readonly seq: number;
}

/** The request that the user wants to undo, and what that would do; null while it is looked up. */
interface AskedUndo {
  readonly chatId: string;
  readonly messageId: string;
  readonly preview: RevertPreview | null;
}

/** How far the installation has come that the user has asked for. */
export interface UpdateInstall {
  readonly phase: 'preparing' | 'downloading' | 'installing';
  /** 0 to 100; null while nobody can tell. */
  readonly progress: number | null;
}

export interface UiState {
  /** The step of the introduction, which takes the whole window; null when it isn't shown. */
  readonly onboarding: OnboardingStep | null;
  readonly view: AppView;
  /** The project shown, by its key; on another computer "peer:", its device, ":" and the name. */
  readonly projectPath: string | null;
  /** The id of what the page shall bring into view, until it has. */
  readonly destination: string | null;
  /** The call that is open; null while the list of calls is shown. */
  readonly transcriptionCallId: string | null;
  /** Goes up to ask the page of the calls to bring the recording under way into view. */
  readonly transcriptionFocusRecording: number;
  readonly settingsOpen: boolean;
  readonly settingsSection: SettingsSectionId;
  readonly searchOpen: boolean;
  /** The words that the search dialog opens with. */
  readonly chatSearch: string;
  /** Whether there are places to go back and forward to. */
  readonly navigation: { readonly back: boolean; readonly forward: boolean };
  readonly projectEditorOpen: boolean;
  /** The groups of the sidebar that are folded. */
  readonly projectsCollapsed: boolean;
  readonly recentCollapsed: boolean;
  /** Asks the composer to open a popover; it takes the request away when it has. */
  readonly composerPopover: ComposerPopover | null;
  /** Goes up to ask a composer that is shown already to take the focus. */
  readonly composerFocus: number;
  readonly activity: OpenActivity | null;
  readonly searchJump: MessageJump | null;
  /** The panel beside a task; it is seen only while a task is. */
  readonly workspaceOpen: boolean;
  readonly workspaceTab: WorkspaceTab;
  /** The panel takes the place of the task. */
  readonly workspaceExpanded: boolean;
  /** What the task on another computer has changed, and made: dialogs of the view "peer". */
  readonly peerChangesOpen: boolean;
  readonly peerResultsOpen: boolean;
  /** By chat; the new task's are under the empty text. */
  readonly openFiles: Readonly<Record<string, FileTabs>>;
  readonly fileRequest: FileRequest | null;
  readonly filePreview: FilePreview | null;
  readonly gitChangesRequest: GitChangesRequest | null;
  readonly commitRequest: CommitRequest | null;
  readonly browserRequest: BrowserRequest | null;
  readonly undo: AskedUndo | null;
  /** The request that is being undone: its environment may have to start first. */
  readonly undoing: string | null;
  /** The version that can be installed. */
  readonly updateAvailable: string | null;
  /** One that the user has to download. */
  readonly updateManual: ManualUpdate | null;
  /** Whether the application installs updates itself; null until it is known, as the channel. */
  readonly updateAutomatic: boolean | null;
  readonly updateChannel: UpdateChannel | null;
  /** "latest" and "off" are what the last look has found: nothing newer, or nowhere to look. */
  readonly updateCheck: 'idle' | 'checking' | 'latest' | 'off';
  readonly updateInstall: UpdateInstall | null;
  /** Of a download that nobody waits for. */
  readonly updateProgress: number | null;
  /** The installation waits for tasks at work. */
  readonly updateQueued: boolean;
  readonly dismissedBanners: readonly string[];
  readonly toast: Toast | null;
}

export const INITIAL_UI_STATE = Object.freeze<UiState>({
  onboarding: null,
  view: 'task',
  projectPath: null,
  destination: null,
  transcriptionCallId: null,
  transcriptionFocusRecording: 0,
  settingsOpen: false,
  settingsSection: 'account',
  searchOpen: false,
  chatSearch: '',
  navigation: { back: false, forward: false },
  projectEditorOpen: false,
  projectsCollapsed: false,
  recentCollapsed: false,
  composerPopover: null,
  composerFocus: 0,
  activity: null,
  searchJump: null,
  workspaceOpen: false,
  workspaceTab: 'files',
  workspaceExpanded: false,
  peerChangesOpen: false,
  peerResultsOpen: false,
  openFiles: {},
  fileRequest: null,
  filePreview: null,
  gitChangesRequest: null,
  commitRequest: null,
  browserRequest: null,
  undo: null,
  undoing: null,
  updateAvailable: null,
  updateManual: null,
  updateAutomatic: null,
  updateChannel: null,
  updateCheck: 'idle',
  updateInstall: null,
  updateProgress: null,
  updateQueued: false,
  dismissedBanners: [],
  toast: null,
});
