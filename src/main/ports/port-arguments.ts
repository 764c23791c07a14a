/**
 * What each port method takes: one parser for each argument, in order. The types of the handlers
 * follow from this table, so neither can miss the other.
 */

import { CHAT_TITLE_LIMIT } from '../../domain/chats/chat-titles.ts';
import { MESSAGE_TEXT_MAX, PERMISSION_NOTE_MAX } from '../../domain/chats/message-limits.ts';
import { MAX_EDIT_BYTES } from '../../domain/files/preview-kind.ts';
import type { PortAnswerOf, PortArgumentsOf } from '../../domain/ports/port-contract.ts';
import type { SettingsDocument } from '../../domain/settings/settings-document.ts';
import type { TaskSettings } from '../../domain/tasks/task-settings.ts';
import type { PortFamilyName, PortMethodOf } from '../../shared/ports-api.ts';
import { ownValue } from '../../shared/unknown-values.ts';
import { attachments } from './validators/attachments.ts';
import { decision, questionAnswers, queueIndex, searchQuery } from './validators/chats.ts';
import { repoPath } from './validators/git.ts';
import { hostAccessOperation } from './validators/host-access-operation.ts';
import {
  bool,
  fail,
  folderId,
  hostPath,
  httpsUrl,
  integer,
  str,
} from './validators/ipc-validate.ts';
import {
  chatId,
  flag,
  identifier,
  path,
  pathList,
  remotePath,
  requestId,
  text,
  textQuery,
} from './validators/port-parsers.ts';
import { connectorApiKey } from './validators/settings/settings-connectors.ts';
import { appSettings, settingsSaveBaseline } from './validators/settings/settings-document.ts';
import { enforceTaskSettingsLimits, taskSettings } from './validators/task-settings.ts';
import { usageRange, utcOffset } from './validators/usage.ts';

const EXPORT_TEXT_MAX = 20 * 1024 * 1024;
const WIDGET_HTML_MAX = 256 * 1024 + 64;

/** Chats of servers have ids that name no folder here. */
const anyChat = identifier('chatId');
const messageId = identifier('messageId');
const partId = identifier('partId');
const queuedMessage = identifier('queued message');
const messageText = text(MESSAGE_TEXT_MAX);

/**
 * Gives the value for the handler or refuses it; an argument that the caller left out is undefined.
 * With strict limits a parser refuses what it would otherwise cut to its limits. `settings` are
 * those of the profile.
 */
export type ArgumentParser<Value> = (
  value: unknown,
  strictLimits: boolean,
  settings: SettingsDocument,
) => Value;

export type ArgumentTable = {
  readonly [Family in PortFamilyName]?: {
    readonly [Method in PortMethodOf<Family>]?: readonly ArgumentParser<unknown>[];
  };
};

/** One parser for each argument that callers may give by the contract. */
type ContractedParsers = {
  readonly [Family in PortFamilyName]?: {
    readonly [Method in PortMethodOf<Family>]?: ParsersOf<PortArgumentsOf<Family, Method>>;
  };
};

type ParsersOf<Arguments extends readonly unknown[]> = {
  readonly [Index in keyof Arguments]-?: ArgumentParser<Arguments[Index] | undefined>;
};

export const PORT_ARGUMENTS = {
  agent: {
    listChats: [],
    messages: [anyChat, optional(messageCount)],
    startChat: [taskToStart, messageText, attachments, requestId],
    createChat: [taskToStart, optional(requestId)],
    send: [anyChat, messageText, attachments],
    stop: [anyChat],
    subagents: [anyChat],
    stopActivity: [anyChat, identifier('activityId')],
    resend: [anyChat, messageId],
    revertPreview: [anyChat, messageId],
    revert: [anyChat, messageId],
    unrevert: [anyChat],
    taskChanges: [chatId],
    taskDiff: [chatId, projectFolder, repoPath],
    compact: [anyChat],
    languageToolStatus: [anyChat],
    languageServerCache: [],
    clearLanguageServerCache: [],
    answerPermission: [anyChat, partId, decision, permissionNote],
    answerQuestion: [anyChat, partId, questionAnswers],
    dismissQuestion: [anyChat, partId],
    rename: [anyChat, text(CHAT_TITLE_LIMIT, 'title')],
    pin: [anyChat, flag('pinned')],
    duplicate: [anyChat],
    startProposal: [anyChat, partId],
    fork: [anyChat, nullable(messageId)],
    archive: [anyChat, flag('archived')],
    remove: [anyChat],
    restore: [anyChat],
    purge: [anyChat],
    updateSettings: [anyChat, taskToStart, optional(requestId)],
    search: [searchQuery],
    queues: [],
    enqueue: [anyChat, messageText, attachments],
    editQueued: [anyChat, queuedMessage, messageText],
    holdQueued: [anyChat, queuedMessage, flag('held')],
    removeQueued: [anyChat, queuedMessage],
    undoQueuedRemoval: [anyChat, queuedMessage, identifier('queue removal receipt')],
    moveQueued: [anyChat, queuedMessage, queueIndex],
    clearQueue: [anyChat],
    resumeQueue: [anyChat],
    sendQueuedNow: [anyChat, queuedMessage],
  },
  auth: {
    state: [],
    signIn: [routerUrl],
    cancelSignIn: [],
    reopenBrowser: [],
    signOut: [],
  },
  balance: {
    snapshot: [],
    refresh: [],
  },
  catalog: {
    list: [],
    refresh: [],
  },
  decisions: {
    snapshot: [],
    delegate: [text(512, 'decisionId'), agentId],
  },
  files: {
    showInFolder: [path],
    copyFile: [path],
    open: [path],
    workFolder: [chatId],
    workFolderPath: [chatId],
    openWorkFolder: [chatId],
    list: [path],
    find: [path, text(200, 'query')],
    read: [path],
    searchText: [path, textQuery],
    replaceText: [path, textQuery, text(10_000, 'replacement'), pathList],
    write: [path, text(MAX_EDIT_BYTES)],
    rename: [path, text(255, 'name')],
    move: [path, remotePath],
    remove: [path],
    attachPath: [path],
    saveCopy: [path],
    saveText: [text(120, 'name'), text(EXPORT_TEXT_MAX)],
    previewUrl: [path],
    documentPreview: [path],
    widgetUrl: [text(WIDGET_HTML_MAX, 'html')],
  },
  folders: {
    list: [],
    revoke: [path],
  },
  sandbox: {
    state: [],
    hostPermissions: [],
    isolationLevels: [],
    recreate: [],
    reinstallHarness: [],
    restart: [],
    fixFirewall: [],
    pickFolder: [],
    pickFiles: [optional(imagesOnly)],
    pickFilesBatch: [optional(imagesOnly)],
    confirmHostAccess: [optional(hostAccessOperation)],
  },
  settings: {
    load: [],
    connectConnector: [text(100), optional(connectorApiKey)],
    scanConnectorImports: [],
    importConnector: [text(512)],
    disconnectConnector: [text(100)],
    save: [appSettings, optional(settingsSaveBaseline), optional(requestId)],
  },
  update: {
    state: [],
  },
  usage: {
    summary: [usageRange, utcOffset],
    device: [],
  },
} as const satisfies ContractedParsers;

type PortArguments = typeof PORT_ARGUMENTS;

/** Takes the values that the method's parsers give. */
type HandlerOf<Parsers, Answer> = Parsers extends readonly unknown[]
  ? (...args: ParsedBy<Parsers>) => Promise<Answer>
  : never;

type ParsedBy<Parsers extends readonly unknown[]> = {
  -readonly [Index in keyof Parsers]: Parsers[Index] extends ArgumentParser<infer Value>
    ? Value
    : never;
};

/** The handlers of one family: one for each of its methods in the table, under its full name. */
export type PortHandlers<Family extends keyof PortArguments> = {
  readonly [Method in keyof PortArguments[Family] & string as `${Family}.${Method}`]: HandlerOf<
    PortArguments[Family][Method],
    PortAnswerOf<Family, Method>
  >;
};

function routerUrl(value: unknown): string {
  return httpsUrl(value, 'routerUrl');
}

function taskToStart(value: unknown, strictLimits: boolean): TaskSettings {
  if (strictLimits) enforceTaskSettingsLimits(value);
  return taskSettings(value);
}

function projectFolder(value: unknown): string {
  return hostPath(value, 'folder');
}

function agentId(value: unknown): string {
  return folderId(value, 'agentId');
}

function messageCount(value: unknown): number {
  return integer(value, 1, Number.MAX_SAFE_INTEGER, 'message count');
}

function permissionNote(value: unknown): string {
  return str(value ?? '', 'note', PERMISSION_NOTE_MAX);
}

function imagesOnly(value: unknown): boolean {
  return bool(value, 'images');
}

/** Accepts an argument that was left out. */
export function optional<Value>(parse: ArgumentParser<Value>): ArgumentParser<Value | undefined> {
  return (value, ...rest) => (value === undefined ? undefined : parse(value, ...rest));
}

/** Accepts null; an argument that was left out is still the parser's to judge. */
export function nullable<Value>(parse: ArgumentParser<Value>): ArgumentParser<Value | null> {
  return (value, ...rest) => (value === null ? null : parse(value, ...rest));
}

export function validatePortArguments(
  method: string,
  args: readonly unknown[],
  strictLimits = true,
  table: ArgumentTable = PORT_ARGUMENTS,
  settings: SettingsDocument = {},
): unknown[] {
  const parsers = parsersOf(method, table) ?? fail('unknown method');
  if (args.length > parsers.length) return fail('too many arguments');
  const parsed = parsers.map((parse, index) => parse(args[index], strictLimits, settings));
  // A handler can tell an argument that was left out from one that was given as undefined.
  while (parsed.length > args.length && parsed.at(-1) === undefined) parsed.pop();
  return parsed;
}

function parsersOf(
  method: string,
  table: ArgumentTable,
): readonly ArgumentParser<unknown>[] | undefined {
  const dot = method.indexOf('.');
  const family = ownValue(table, method.slice(0, dot));
  return family && ownValue(family, method.slice(dot + 1));
}
