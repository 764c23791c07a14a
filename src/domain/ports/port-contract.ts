/**
 * What each port method takes and answers. The main process's handlers and the pages' calls are
 * both checked against it; a family adds its methods here when it lands.
 */
import type { AttachmentRef } from '../../shared/attachments.ts';
import type { PortFamilyName, PortMethodOf } from '../../shared/ports-api.ts';
import type { AuthState } from '../account/auth-state.ts';
import type { BalanceSnapshot, RouterModel } from '../account/router-records.ts';
import type { DeviceUsage, UsageRange, UsageSummary } from '../account/usage-summary.ts';
import type {
  ChatRecord,
  MessageAttachment,
  MessageRecord,
  ScheduledTask,
  SubagentRecord,
} from '../chats/chat-records.ts';
import type { PermissionDecision } from '../chats/message-parts.ts';
import type { MessageQueue, QueuedMessage } from '../chats/message-queue.ts';
import type { RemoteControlState } from '../computers/remote-control.ts';
import type { DecisionsSnapshot } from '../decisions/decisions.ts';
import type {
  FoundFile,
  ListingEntry,
  TextRead,
  WorkFolderListing,
} from '../files/file-listings.ts';
import type { LanguageToolStatus } from '../language-tools/language-tools.ts';
import type { HostPermissions, SandboxState } from '../sandbox/sandbox-state.ts';
import type { MessageSearchHit } from '../search/message-search.ts';
import type { TextQuery } from '../search/text-query.ts';
import type { RemoteConnectionInfo } from '../servers/remote-connections.ts';
import type { SettingsDocument, SettingsSaveBaseline } from '../settings/settings-document.ts';
import type { Isolation, TaskSettings } from '../tasks/task-settings.ts';
import type { UpdateState } from '../updates/update-state.ts';

interface Contract {
  readonly agent: {
    listChats(): readonly ChatRecord[];
    /**
     * The whole history. With `newest`, a long one may be answered at once by just so many of its
     * last messages, as they are stored: whoever gets that many asks again for the whole.
     */
    messages(chatId: string, newest?: number): readonly MessageRecord[];
    /** One request id makes one chat with one first message, however often it is asked for. */
    startChat(
      settings: TaskSettings,
      text: string,
      attachments: readonly MessageAttachment[],
      requestId: string,
    ): ChatRecord;
    createChat(settings: TaskSettings, requestId?: string): ChatRecord;
    /** False: the chat was stopped first, and the message is nowhere but with the caller. */
    send(chatId: string, text: string, attachments: readonly MessageAttachment[]): boolean;
    stop(chatId: string): void;
    subagents(chatId: string): readonly SubagentRecord[];
    stopActivity(chatId: string, activityId: string): void;
    resend(chatId: string, messageId: string): void;
    revertPreview(chatId: string, messageId: string): unknown;
    revert(chatId: string, messageId: string): void;
    unrevert(chatId: string): void;
    taskChanges(chatId: string): unknown;
    taskDiff(chatId: string, folder: string, file: string): unknown;
    compact(chatId: string): void;
    languageToolStatus(chatId: string): LanguageToolStatus;
    /** The size of the downloaded language servers, in bytes. */
    languageServerCache(): number;
    /** How many were removed. */
    clearLanguageServerCache(): number;
    answerPermission(
      chatId: string,
      partId: string,
      decision: PermissionDecision,
      note?: string | null,
    ): void;
    answerQuestion(chatId: string, partId: string, answers: readonly (readonly string[])[]): void;
    dismissQuestion(chatId: string, partId: string): void;
    rename(chatId: string, title: string): void;
    pin(chatId: string, pinned: boolean): void;
    duplicate(chatId: string): ChatRecord;
    /** The chat of a task that the agent proposed in the part. */
    startProposal(chatId: string, partId: string): ChatRecord;
    /** Null: with the whole conversation. */
    fork(chatId: string, messageId: string | null): ChatRecord;
    archive(chatId: string, archived: boolean): void;
    /** The chat can be restored until it is purged. */
    remove(chatId: string): void;
    restore(chatId: string): void;
    purge(chatId: string): void;
    updateSettings(chatId: string, settings: TaskSettings, hostSelection?: string): void;
    search(query: string): readonly MessageSearchHit[];
    queues(): Readonly<Record<string, MessageQueue>> | null;
    enqueue(chatId: string, text: string, attachments: readonly MessageAttachment[]): QueuedMessage;
    editQueued(chatId: string, messageId: string, text: string): void;
    holdQueued(chatId: string, messageId: string, held: boolean): void;
    /** The receipt with which it can be undone for a while. */
    removeQueued(chatId: string, messageId: string): string | null;
    undoQueuedRemoval(chatId: string, messageId: string, receipt: string): void;
    moveQueued(chatId: string, messageId: string, index: number): void;
    clearQueue(chatId: string): void;
    resumeQueue(chatId: string): void;
    sendQueuedNow(chatId: string, messageId: string): void;
  };
  readonly auth: {
    state(): AuthState;
    signIn(routerUrl: string): AuthState;
    cancelSignIn(): void;
    reopenBrowser(): void;
    signOut(): AuthState;
  };
  readonly balance: {
    snapshot(): BalanceSnapshot;
    refresh(): BalanceSnapshot;
  };
  readonly catalog: {
    list(): readonly RouterModel[];
    refresh(): readonly RouterModel[];
  };
  readonly decisions: {
    snapshot(): DecisionsSnapshot;
    /** Ends when the agent has answered, or could not: the decision shows which. */
    delegate(decisionId: string, agentId: string): void;
  };
  readonly files: {
    showInFolder(path: string): void;
    copyFile(path: string): void;
    /** False where nothing opened it. */
    open(path: string): boolean;
    workFolder(chatId: string): WorkFolderListing;
    workFolderPath(chatId: string): string;
    openWorkFolder(chatId: string): boolean;
    list(path: string): readonly ListingEntry[];
    find(path: string, query: string): readonly FoundFile[];
    read(path: string): TextRead;
    searchText(path: string, query: WorkspaceTextQuery): unknown;
    replaceText(
      path: string,
      query: WorkspaceTextQuery,
      replacement: string,
      files: readonly string[],
    ): { readonly replacements: number; readonly files: number };
    write(path: string, text: string): void;
    /** Where the entry is now. */
    rename(path: string, name: string): string;
    move(path: string, folder: string): string;
    remove(path: string): 'trash' | 'deleted';
    attachPath(path: string): readonly AttachmentRef[];
    /** Where the copy was saved; null when the user chose no place. */
    saveCopy(path: string): string | null;
    saveText(name: string, text: string): string | null;
    /** The address at which a frame shows a web page, with the files beside it. */
    previewUrl(path: string): string;
    documentPreview(path: string): unknown;
    widgetUrl(html: string): string;
  };
  readonly folders: {
    list(): readonly string[];
    /** False when it was not granted. */
    revoke(path: string): boolean;
  };
  readonly git: {
    createBranch(folder: string, name: string, base: string | null): unknown;
  };
  readonly remote: {
    list(): readonly RemoteConnectionInfo[];
  };
  readonly remoteControl: {
    state(): RemoteControlState | null;
    /** Has this window told what another computer tells its own windows. */
    portEvents(deviceId: string, on: boolean): void;
  };
  readonly skills: {
    import(keys: readonly string[]): unknown;
  };
  readonly sandbox: {
    state(): SandboxState;
    hostPermissions(): HostPermissions;
    /** Those with which a task can be started on this computer. */
    isolationLevels(): readonly Isolation[];
    /** Ends and builds anew what agents work in; the state tells how that went. */
    recreate(): void;
    /** Checks the agent engine's program, and has the engine make its own files anew. */
    reinstallHarness(): void;
    restart(): void;
    /** Whether the virtual machine may reach this computer's services now. */
    fixFirewall(): boolean;
    /** Grants the folder that the user picks; null when there is none or it can't be granted. */
    pickFolder(): string | null;
    pickFiles(imagesOnly?: boolean): readonly AttachmentRef[];
    pickFilesBatch(imagesOnly?: boolean): PickedFiles;
    /** Lets the named operation start one task without isolation. */
    confirmHostAccess(operation?: string): boolean;
  };
  readonly scheduled: {
    list(): readonly ScheduledTask[];
  };
  readonly servers: {
    logs(chatId: string, name: string, lines: number): unknown;
  };
  readonly settings: {
    load(): LoadedSettings | null;
    /** With a baseline only what differs from it is changed. */
    save(
      document: SettingsDocument,
      baseline?: SettingsSaveBaseline | undefined,
      hostSelection?: string,
    ): void;
    connectConnector(catalogId: string, apiKey?: string): unknown;
    scanConnectorImports(): unknown;
    importConnector(key: string): unknown;
    disconnectConnector(id: string): unknown;
  };
  readonly transcription: {
    startRecording(source: unknown, kind?: unknown): unknown;
    summarize(callId: string, choice?: unknown): unknown;
  };
  readonly update: {
    state(): UpdateState | null;
    check(): CheckedUpdate;
  };
  readonly usage: {
    /** `utcOffset` is that of the window, in minutes east. */
    summary(range: UsageRange, utcOffset: number): UsageSummary;
    /** Null while it can't be known. */
    device(): DeviceUsage | null;
  };
}

export interface WorkspaceTextQuery extends TextQuery {
  /** Globs with commas between them. */
  readonly include: string;
  readonly exclude: string;
}

export interface PickedFiles {
  readonly attachments: readonly AttachmentRef[];
  /** How many the user picked. */
  readonly total: number;
}

export interface LoadedSettings extends SettingsDocument {
  /** The default model is the user's own choice, though earlier versions stored it unasked. */
  readonly explicitDefaultModel?: boolean;
}

export interface CheckedUpdate extends Partial<UpdateState> {
  readonly version: string | null;
  readonly downloaded: boolean;
  /** Whether the application installs updates itself. */
  readonly enabled: boolean;
}

type CallOf<Family extends PortFamilyName, Method> = Family extends keyof Contract
  ? Method extends keyof Contract[Family]
    ? Contract[Family][Method]
    : UnknownCall
  : UnknownCall;
type UnknownCall = (...args: readonly unknown[]) => unknown;

type Call = (...args: never[]) => unknown;
type ArgumentsOf<Method> = Method extends Call ? Parameters<Method> : never;
type AnswerOf<Method> = Method extends Call ? ReturnType<Method> : never;

export type PortArgumentsOf<Family extends PortFamilyName, Method> = ArgumentsOf<
  CallOf<Family, Method>
>;
export type PortAnswerOf<Family extends PortFamilyName, Method> = AnswerOf<CallOf<Family, Method>>;

/** A family as its callers see it. Methods that have not landed take and answer anything. */
export type PortClient<Family extends PortFamilyName> = {
  readonly [Method in PortMethodOf<Family>]: (
    ...args: PortArgumentsOf<Family, Method>
  ) => Promise<PortAnswerOf<Family, Method>>;
};
