import type { AttachmentRef } from './attachments.ts';
import type { WebTabEvent } from './web-tabs.ts';

/** The channels between a window's bridge and the main process. */
export const IPC = Object.freeze({
  windowMinimize: 'window:minimize',
  windowToggleMaximize: 'window:toggle-maximize',
  windowClose: 'window:close',
  windowGetState: 'window:get-state',
  windowStateChanged: 'window:state-changed',
  windowOpenSettings: 'window:open-settings',
  windowCommand: 'window:command',
  windowSettingsChanged: 'window:settings-changed',
  windowDictate: 'window:dictate',
  shellOpenExternal: 'shell:open-external',
  portCall: 'port:call',
  portEvent: 'port:event',
  profileReplyReceived: 'auth:profile-reply-received',
  attachFiles: 'files:attach',
  errorReport: 'error:report',
  webTabOpen: 'web-tab:open',
  webTabAttach: 'web-tab:attach',
  webTabAct: 'web-tab:act',
  webTabEvent: 'web-tab:event',
});

/** What the main process answers to each request of a page. */
export interface IpcAnswers {
  readonly [IPC.windowGetState]: WindowStateMessage;
  readonly [IPC.windowDictate]: boolean;
  readonly [IPC.shellOpenExternal]: boolean;
  readonly [IPC.portCall]: unknown;
  readonly [IPC.attachFiles]: readonly AttachmentRef[];
  readonly [IPC.webTabOpen]: number;
  readonly [IPC.webTabAct]: undefined;
}

/** What the main process tells a page unasked. */
export interface IpcMessages {
  readonly [IPC.windowStateChanged]: WindowStateMessage;
  readonly [IPC.windowOpenSettings]: undefined;
  readonly [IPC.windowCommand]: WindowCommand;
  readonly [IPC.windowSettingsChanged]: SettingsSnapshot;
  readonly [IPC.portEvent]: PortEvent;
  readonly [IPC.webTabEvent]: WebTabEvent;
}

/** Development only: a window opened with this word gets no ports, its page brings its own. */
export const MOCK_PRELOAD_ARGUMENT = '--mock-ports';

export interface PortCallPayload {
  readonly method: string;
  readonly args: readonly unknown[];
  /** Asks for failures that keep their code on the way to the page. */
  readonly errorFormat: 'coded';
  /** Only for "auth.signIn": lets a profile switch wait until the page has its answer. */
  readonly profileReplyId?: string;
}

/** A message to the pages; `port` names the stream, the other fields belong to it. */
export interface PortEvent {
  readonly port: string;
  readonly [field: string]: unknown;
}

/** What a window tells its page about itself. */
export interface WindowStateMessage {
  readonly maximized: boolean;
  readonly focused: boolean;
}

/** A choice in the application's menu that the page carries out. */
export type WindowCommand = 'about' | 'settings' | 'check-updates' | 'new-task' | 'new-project';

/** The settings as a page loads them. */
export type SettingsSnapshot = Readonly<Record<string, unknown>>;
