import { MESSAGE_TEXT_MAX } from '../../../domain/chats/message-limits.ts';
import { type FamilyParsers, nullable, optional } from '../argument-parser.ts';
import { questionAnswers } from '../validators/chats.ts';
import { uuid } from '../validators/ipc-validate.ts';
import { flag, identifier, remotePath, text } from '../validators/port-parsers.ts';
import {
  approvalCode,
  attachmentReferences,
  computerName,
  deviceId,
  peerDecision,
  pickedPaths,
  policyPatch,
  portArguments,
  portFileData,
  portFileName,
  portFileUrl,
  portMethod,
} from '../validators/remote-control.ts';
import { taskSettings } from '../validators/task-settings.ts';

const id = identifier('id');
const messageText = text(MESSAGE_TEXT_MAX);
const recordId = (value: unknown) => uuid(value);
const chat = [deviceId, id] as const;

export const REMOTE_CONTROL_ARGUMENTS = {
  state: [],
  enable: [],
  disable: [],
  rename: [deviceId, computerName],
  setPolicy: [policyPatch],
  audit: [],
  beginWebApprovals: [],
  confirmWebApprovals: [approvalCode],
  open: [deviceId, nullable(id)],
  messages: [...chat],
  sessionInfo: [...chat, optional(flag('refresh'))],
  configure: [...chat, taskSettings, optional(taskSettings)],
  compact: [...chat],
  send: [...chat, messageText, optional(attachmentReferences), optional(flag('now'))],
  createChat: [...chat, messageText, optional(attachmentReferences)],
  stop: [...chat],
  revertPreview: [...chat, id],
  revert: [...chat, id],
  unrevert: [...chat],
  fork: [...chat, nullable(id)],
  answerQuestion: [...chat, id, questionAnswers],
  answerPermission: [...chat, id, peerDecision, optional(nullable(approvalCode))],
  outcomes: [],
  defer: [...chat, messageText],
  cancelDeferred: [recordId],
  findFiles: [...chat, remotePath, text(200, 'query')],
  attachPath: [...chat, remotePath],
  readFile: [...chat, remotePath],
  taskChanges: [...chat],
  taskDiff: [...chat, remotePath, remotePath],
  browseFolders: [...chat, nullable(remotePath)],
  browseComputer: [deviceId, nullable(remotePath), flag('files')],
  portCall: [deviceId, portMethod, portArguments, optional(nullable(approvalCode))],
  portEvents: [deviceId, flag('on')],
  portFile: [deviceId, portFileUrl],
  portUpload: [deviceId, portFileName, portFileData],
  answerPick: [recordId, nullable(pickedPaths)],
} as const satisfies FamilyParsers<'remoteControl'>;
