/** This application as the computers that drive it see it: their only road to anything here. */
import type { ChatRecord, MessageRecord } from '../../../../domain/chats/chat-records.ts';
import type {
  FoundPeerFile,
  PeerAttachment,
  PeerFileContent,
  PeerFolderPage,
} from '../../../../domain/computers/peer-files.ts';
import type { PeerSessionInfo } from '../../../../domain/computers/peer-session-info.ts';
import type { PeerServerRef } from '../../../../domain/computers/peer-views.ts';
import type { Decision } from '../../../../domain/decisions/decisions.ts';
import type { FileDiff } from '../../../../domain/git/repository-changes.ts';
import type { RevertPreview, TaskChanges } from '../../../../domain/git/task-changes.ts';

/** Who makes a port call from afar. */
export interface PeerCaller {
  readonly deviceId: string;
  readonly name: string;
  /** Whether lists that are too long are refused, not cut. */
  readonly strictLimits: boolean;
  /** A browser, which may not agree to anything that lets agents do more. */
  readonly isRestricted: boolean;
  /**
   * Asks the computer from which the call came. Fails with "remote-control-channel-closed" once
   * that can't answer any more, or the call is over.
   */
  request(method: string, params: unknown, timeoutMs?: number): Promise<unknown>;
}

/** What the application answers to an address of its own. */
export interface PeerFile {
  readonly status: number;
  readonly type: string;
  readonly data: Uint8Array;
}

export interface PeerHost {
  chats(): readonly ChatRecord[];
  chat(chatId: string): ChatRecord | null;
  /** The open ones. */
  decisions(): readonly Decision[];
  messages(chatId: string): Promise<readonly MessageRecord[]>;
  projectName(chat: ChatRecord): string | null;
  serverName(connectionId: string): string | null;
  serverRef(chat: ChatRecord): PeerServerRef | null;

  sessionInfo(chatId: string, refreshCatalog: boolean): Promise<PeerSessionInfo>;
  /** `guard` throws once the change may no longer be made. */
  configure(
    chatId: string,
    settings: unknown,
    guard: () => void,
    expected: unknown,
    /** Lists that are too long are refused, not cut. */
    strictLimits: boolean,
  ): Promise<void>;
  /** Whether the settings would let the chat's agent do more than it may now. */
  widensChat(chatId: string, settings: unknown): boolean;
  /** Whether a port call lets agents do more than they may now, or brings a program to run. */
  widensAccess(method: string, args: readonly unknown[]): boolean;

  findFiles(chatId: string, root: string, query: string): Promise<readonly FoundPeerFile[]>;
  readFile(chatId: string, path: string): Promise<PeerFileContent>;
  attachPath(chatId: string, path: string): Promise<readonly PeerAttachment[]>;
  taskChanges(chatId: string): Promise<TaskChanges>;
  taskDiff(chatId: string, folder: string, file: string): Promise<FileDiff>;
  browse(path: string | null, withFiles: boolean): Promise<PeerFolderPage>;
  registerAttachment(name: string, bytes: Uint8Array): Promise<PeerAttachment>;

  /** `now` stops what the agent does; else the message waits for the end of that. */
  send(
    chatId: string,
    text: string,
    attachments: readonly string[],
    now: boolean,
  ): Promise<{ readonly queued: boolean }>;
  /** Gives the id of the new chat. */
  createChat(likeChatId: string, text: string, attachments: readonly string[]): Promise<string>;
  compact(chatId: string): Promise<void>;
  stop(chatId: string): Promise<void>;
  revertPreview(chatId: string, messageId: string): Promise<RevertPreview>;
  revert(chatId: string, messageId: string): Promise<void>;
  unrevert(chatId: string): Promise<void>;
  fork(chatId: string, messageId: string | null): Promise<string>;
  answerQuestion(
    chatId: string,
    partId: string,
    answers: readonly (readonly string[])[],
  ): Promise<void>;
  answerPermission(chatId: string, partId: string, decision: 'once' | 'reject'): Promise<void>;

  portCall(method: string, args: readonly unknown[], caller: PeerCaller): Promise<unknown>;
  portFile(url: string): Promise<PeerFile>;
}
