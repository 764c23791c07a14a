/** The checks of the settings document: what pages send, and what is about to be stored. */
import {
  APP_LIST_LIMITS,
  APP_MAP_LIMITS,
  APP_SETTINGS_KEYS,
  type SettingsDocument,
  type SettingsSaveBaseline,
} from '../../../../domain/settings/settings-document.ts';
import {
  LEGACY_DEFAULT_MODEL_ID,
  TASK_FOLDERS_MAX,
  TASK_NETWORK_ALLOWLIST_MAX,
  type TaskSettings,
} from '../../../../domain/tasks/task-settings.ts';
import { taskCommandsSchema } from '../../../../shared/agent-options-schema.ts';
import { fail, httpsUrl, isRecord } from '../ipc-validate.ts';
import { enforceTaskSettingsLimits, expectListWithinLimit } from '../task-settings.ts';
import { defaultTask } from './default-task.ts';
import { customAgents, decisionAgents } from './settings-agents.ts';
import { connectors } from './settings-connectors.ts';
import { chatProjects, folderGrants, recentFolders, storedProjects } from './settings-folders.ts';
import {
  domainAllowlist,
  favouriteModels,
  finiteNumber,
  isTrue,
  languageServerConsent,
  sandboxLimits,
} from './settings-values.ts';
import { addedLength, orStored } from './stored-values.ts';

const DOCUMENT_TEXT_MAX = 512 * 1024;

type SettingsKey = (typeof APP_SETTINGS_KEYS)[number];
type ListKey = keyof typeof APP_LIST_LIMITS;
type Draft = { -readonly [Key in keyof SettingsDocument]: SettingsDocument[Key] };

/**
 * A check gives the value to keep, or undefined to leave the key out. They run in this order: a
 * document with several faults is refused with the first.
 */
const CHECKS: {
  readonly [Key in SettingsKey]: (
    value: unknown,
    stored: SettingsDocument[Key],
  ) => SettingsDocument[Key];
} = {
  defaultTask,
  routerUrl: value => httpsUrl(value, 'routerUrl'),
  sandboxLimits,
  domainAllowlist,
  connectors,
  projects: storedProjects,
  chatProjects,
  grantedFolders: folderGrants,
  recentFolders,
  favouriteModels,
  updates: value => ({ auto: isRecord(value) && value.auto === true }),
  workspaceWidth: finiteNumber,
  sidebarWidth: finiteNumber,
  sidebarCollapsed: isTrue,
  closeToTray: isTrue,
  launchAtLogin: isTrue,
  notifications: isTrue,
  notificationSound: isTrue,
  hideGitSummary: isTrue,
  errorReports: isTrue,
  stepDetails: value => (value === 'journal' || value === 'summary' ? value : undefined),
  fileOpener: value => (value === 'notepad' || value === 'system' ? value : undefined),
  fileListWidth: finiteNumber,
  commands: value => taskCommandsSchema.parse(value),
  agents: customAgents,
  decisionAgents,
  languageServers: languageServerConsent,
  theme: value => value,
  density: value => value,
  language: value => value,
};
const CHECK_ORDER = Object.keys(CHECKS).filter(isSettingsKey);
const LIST_KEYS = APP_SETTINGS_KEYS.filter((key): key is ListKey =>
  Object.hasOwn(APP_LIST_LIMITS, key),
);

/**
 * Over-long lists and maps are cut, or refused when strict. What comes back unchanged from the
 * stored document is never refused, and its length doesn't count.
 */
export function appSettings(
  value: unknown,
  strict = false,
  stored: SettingsDocument = {},
): SettingsDocument {
  if (!isRecord(value)) return fail('settings');
  const isLong = JSON.stringify(value).length > DOCUMENT_TEXT_MAX;
  if (isLong && addedLength(value, { ...stored }) > DOCUMENT_TEXT_MAX) {
    return fail('settings too large');
  }
  if (strict) enforceDocumentLimits(value);
  const given = CHECK_ORDER.filter(key => value[key] !== undefined);
  const checked = new Map(given.map(key => [key, checkedField(key, value[key], stored[key])]));

  const document: Draft = {};
  const fields: { [Key in SettingsKey]?: unknown } = document;
  for (const key of Object.keys(value).filter(isSettingsKey)) {
    if (checked.get(key) !== undefined) fields[key] = checked.get(key);
  }
  return document;
}

function checkedField<Key extends SettingsKey>(
  key: Key,
  value: unknown,
  stored: SettingsDocument[Key],
): SettingsDocument[Key] {
  const check = (given: unknown) => CHECKS[key](given, stored);
  return orStored(check, [stored])(value);
}

export function settingsSaveBaseline(
  value: unknown,
  strict = false,
  stored: SettingsDocument = {},
): SettingsSaveBaseline {
  const baseline = appSettings(value, strict, stored);
  const placeholder = isRecord(value) ? value.legacyDefaultModelPlaceholder : undefined;
  if (placeholder === undefined) return baseline;
  if (placeholder !== true || baseline.defaultTask?.modelId !== LEGACY_DEFAULT_MODEL_ID) {
    return fail('settings.legacyDefaultModelPlaceholder');
  }
  return { ...baseline, legacyDefaultModelPlaceholder: true };
}

/**
 * What a page sees of a document whose lists are longer than they may be today. What was not cut
 * stays the same object: by that a save tells what the page has seen whole.
 */
export function legacySettingsForClient(document: SettingsDocument): SettingsDocument {
  const view: Draft = { ...document };
  const lists: { -readonly [Key in ListKey]?: readonly unknown[] } = view;
  for (const key of LIST_KEYS) {
    const list = lists[key];
    if (list) lists[key] = cutList(list, APP_LIST_LIMITS[key]);
  }
  if (view.chatProjects) {
    view.chatProjects = cutMap(view.chatProjects, all => all.slice(-APP_MAP_LIMITS.chatProjects));
  }
  if (view.decisionAgents) {
    view.decisionAgents = cutMap(view.decisionAgents, all =>
      all.slice(0, APP_MAP_LIMITS.decisionAgents),
    );
  }
  if (view.defaultTask) view.defaultTask = cutTask(view.defaultTask);
  return view;
}

function cutTask(task: TaskSettings): TaskSettings {
  const folders = cutList(task.folders, TASK_FOLDERS_MAX);
  const allowlist = cutList(task.network.allowlist, TASK_NETWORK_ALLOWLIST_MAX);
  const connectors = cutList(task.tools.connectors, APP_LIST_LIMITS.connectors);
  const network =
    allowlist === task.network.allowlist ? task.network : { ...task.network, allowlist };
  const tools = connectors === task.tools.connectors ? task.tools : { ...task.tools, connectors };
  const isWhole = folders === task.folders && network === task.network && tools === task.tools;
  return isWhole ? task : { ...task, folders, network, tools };
}

function cutList<Entry>(list: readonly Entry[], limit: number): readonly Entry[] {
  return list.length > limit ? list.slice(0, limit) : list;
}

type Entries = readonly (readonly [string, string])[];

function cutMap(
  map: Readonly<Record<string, string>>,
  cut: (entries: Entries) => Entries,
): Readonly<Record<string, string>> {
  const entries = Object.entries(map);
  const kept = cut(entries);
  return kept.length < entries.length ? Object.fromEntries(kept) : map;
}

function enforceDocumentLimits(value: Readonly<Record<string, unknown>>): void {
  enforceTaskSettingsLimits(value.defaultTask);
  for (const [key, limit] of Object.entries(APP_LIST_LIMITS)) {
    expectListWithinLimit(value[key], limit, key);
  }
  for (const [key, limit] of Object.entries(APP_MAP_LIMITS)) {
    const map = value[key];
    if (isRecord(map)) expectListWithinLimit(Object.keys(map), limit, key);
  }
}

function isSettingsKey(key: string): key is SettingsKey {
  return APP_SETTINGS_KEYS.some(known => known === key);
}
