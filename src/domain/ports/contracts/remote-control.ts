import type {
  FoundPeerFile,
  PeerAttachment,
  PeerFileContent,
  PeerFileDiff,
  PeerFolderPage,
  PeerRevertPreview,
  PeerTaskChanges,
  PortAttachment,
  PortFile,
} from '../../computers/peer-files.ts';
import type { PeerSessionInfo } from '../../computers/peer-session-info.ts';
import type { PeerFeed, PeerOutcome, PeerView } from '../../computers/peer-views.ts';
import type { RemoteControlPolicyPatch } from '../../computers/policy.ts';
import type {
  RemoteControlAuditEntry,
  RemoteControlState,
} from '../../computers/remote-control.ts';
import type { TaskSettings } from '../../tasks/task-settings.ts';

/**
 * Chats, messages and paths are those of the other computer. An attachment is named by the id that
 * it has here, or by what `attachPath` gave for a file over there.
 */
export interface RemoteControlContract {
  state(): RemoteControlState;
  /** Lets the account's other devices drive this computer. */
  enable(): RemoteControlState;
  disable(): RemoteControlState;
  rename(deviceId: string, name: string): RemoteControlState;
  setPolicy(patch: RemoteControlPolicyPatch): RemoteControlState;
  /** What others did here, the newest first. */
  audit(): readonly RemoteControlAuditEntry[];
  /** Starts to link an authenticator for approvals from the web. */
  beginWebApprovals(): { readonly secret: string; readonly uri: string };
  confirmWebApprovals(code: string): RemoteControlState;

  /** Reads the computer anew; a chat is followed from then on. A failure stands in the view. */
  open(deviceId: string, chatId: string | null): PeerView;
  messages(deviceId: string, chatId: string): PeerFeed;
  sessionInfo(deviceId: string, chatId: string, refreshCatalog?: boolean): PeerSessionInfo;
  /** `expected`: the settings that the user has changed. */
  configure(
    deviceId: string,
    chatId: string,
    settings: TaskSettings,
    expected?: TaskSettings,
  ): PeerOutcome;
  compact(deviceId: string, chatId: string): PeerOutcome;
  send(
    deviceId: string,
    chatId: string,
    text: string,
    attachments?: readonly string[],
    /** Stops what the agent does, in place of waiting for its end. */
    now?: boolean,
  ): PeerOutcome;
  /** A new task with the settings and in the project of the given chat. */
  createChat(
    deviceId: string,
    likeChatId: string,
    text: string,
    attachments?: readonly string[],
  ): PeerOutcome;
  stop(deviceId: string, chatId: string): PeerOutcome;
  revertPreview(deviceId: string, chatId: string, messageId: string): PeerRevertPreview;
  revert(deviceId: string, chatId: string, messageId: string): PeerOutcome;
  unrevert(deviceId: string, chatId: string): PeerOutcome;
  /** Null: with the whole conversation. */
  fork(deviceId: string, chatId: string, messageId: string | null): PeerOutcome;
  answerQuestion(
    deviceId: string,
    chatId: string,
    partId: string,
    answers: readonly (readonly string[])[],
  ): PeerOutcome;
  answerPermission(
    deviceId: string,
    chatId: string,
    partId: string,
    decision: 'once' | 'reject',
    code?: string | null,
  ): PeerOutcome;
  /** The changes whose end isn't known yet, and the newest of the others. */
  outcomes(): readonly PeerOutcome[];

  /** Keeps a message until the computer is back. */
  defer(deviceId: string, chatId: string, text: string): RemoteControlState;
  cancelDeferred(messageId: string): RemoteControlState;

  findFiles(
    deviceId: string,
    chatId: string,
    root: string,
    query: string,
  ): readonly FoundPeerFile[];
  attachPath(deviceId: string, chatId: string, path: string): readonly PeerAttachment[];
  readFile(deviceId: string, chatId: string, path: string): PeerFileContent;
  taskChanges(deviceId: string, chatId: string): PeerTaskChanges;
  taskDiff(deviceId: string, chatId: string, folder: string, file: string): PeerFileDiff;
  /** Null: the home folder. */
  browseFolders(deviceId: string, chatId: string, path: string | null): PeerFolderPage;
  browseComputer(deviceId: string, path: string | null, files: boolean): PeerFolderPage;

  /** Runs a port method of the other application; `code` is one of its authenticator. */
  portCall(
    deviceId: string,
    method: string,
    args: readonly unknown[],
    code?: string | null,
  ): unknown;
  /** Has this window told what another computer tells its own windows. */
  portEvents(deviceId: string, on: boolean): void;
  portFile(deviceId: string, url: string): PortFile;
  /** Registers a file with the other application; `data` in base64. */
  portUpload(deviceId: string, name: string, data: string): PortAttachment;
  /** Null: the user chose nothing. */
  answerPick(pickId: string, paths: readonly string[] | null): void;
}
