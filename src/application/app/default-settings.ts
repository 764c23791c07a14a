import {
  DEFAULT_SANDBOX_LIMITS,
  type SettingsDocument,
} from '../../domain/settings/settings-document.ts';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';
import { DEFAULT_ROUTER_URL } from '../../shared/build-settings.ts';

/** The settings as a window edits them: every setting has a value, but commands are optional. */
export type WindowSettings = Required<Omit<SettingsDocument, 'commands'>> &
  Pick<SettingsDocument, 'commands'>;

/** Shown until the stored settings have been read. */
export const DEFAULT_SETTINGS = Object.freeze<WindowSettings>({
  theme: 'system',
  density: 'comfortable',
  language: 'ru',
  routerUrl: DEFAULT_ROUTER_URL,
  defaultTask: DEFAULT_TASK_SETTINGS,
  favouriteModels: [],
  sandboxLimits: DEFAULT_SANDBOX_LIMITS,
  domainAllowlist: [],
  grantedFolders: [],
  projects: [],
  chatProjects: {},
  recentFolders: [],
  connectors: [],
  agents: [],
  decisionAgents: {},
  languageServers: { allowed: [], declined: [] },
  updates: { auto: true },
  notifications: true,
  notificationSound: true,
  workspaceWidth: 640,
  sidebarWidth: 288,
  sidebarCollapsed: false,
  closeToTray: true,
  launchAtLogin: false,
  hideGitSummary: false,
  errorReports: true,
  stepDetails: 'journal',
  fileOpener: 'notepad',
  fileListWidth: 280,
});

export const SIDEBAR_WIDTH = { min: 220, max: 420 } as const;

/** Any stored value may stand there; what is no width gives the usual one. */
export function clampSidebarWidth(width: unknown): number {
  if (typeof width !== 'number' || !Number.isFinite(width)) return DEFAULT_SETTINGS.sidebarWidth;
  return Math.round(Math.min(Math.max(width, SIDEBAR_WIDTH.min), SIDEBAR_WIDTH.max));
}

export function stepDetailsMode(value: unknown): WindowSettings['stepDetails'] {
  return value === 'summary' ? 'summary' : 'journal';
}
