import { remoteBrowserActionSchema } from '../../../domain/browser/remote-browser-schema.ts';
import { type FamilyParsers, optional } from '../argument-parser.ts';
import { pagePoint } from '../validators/browser-panel.ts';
import { chatId, requestId } from '../validators/port-parsers.ts';
import {
  generation,
  micros,
  projectPathOrId,
  remote,
  remoteConnectionInput,
  serverId,
  transfer,
  workspaceId,
} from '../validators/servers.ts';
import { taskSettings } from '../validators/task-settings.ts';

export const REMOTE_ARGUMENTS = {
  list: [],
  add: [remoteConnectionInput],
  connect: [remote],
  disconnect: [remote],
  remove: [remote],
  routerState: [remote],
  linkRouter: [remote],
  unlinkRouter: [remote],
  refreshRouter: [remote],
  cancelLinkRouter: [remote],
  accountServers: [],
  importAccountServer: [serverId],
  removeAccountServer: [serverId],
  ensureWorkspace: [],
  workspace: [],
  removeWorkspace: [workspaceId],
  cloudRegions: [],
  addCloud: [transfer],
  serverInfo: [remote],
  cloudImages: [remote],
  quoteCloud: [remote, transfer, micros, optional(micros), optional(transfer), optional(transfer)],
  approveCloudQuote: [transfer],
  projects: [remote],
  removeProject: [remote, transfer],
  defaultTarget: [remote, optional(projectPathOrId)],
  prepareProject: [taskSettings, requestId],
  transfers: [],
  prepareTransfer: [remote, transfer],
  publishTransfer: [transfer],
  revokeTransfer: [transfer],
  environments: [remote],
  stopEnvironment: [remote, remote, generation],
  browserView: [chatId],
  browserAction: [chatId, value => remoteBrowserActionSchema.parse(value)],
  browserElement: [chatId, pagePoint, pagePoint],
  browserElementBox: [chatId, pagePoint, pagePoint],
} as const satisfies FamilyParsers<'remote'>;
