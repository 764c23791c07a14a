/** Brings the settings of earlier versions up to date, once for each profile. */
import { adoptTaskDefaults, withIsolation } from '../../../domain/tasks/task-defaults.ts';
import { LEGACY_DEFAULT_MODEL_ID, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import type { Store } from '../../services/store/store.ts';
import type { ShellPlatform } from '../shell-platform.ts';
import type { LiveSettings } from './settings-service.ts';

const TASK_DEFAULTS_VERSION = 6;
const SETTINGS_VERSION = 1;
const LEGACY_SIDEBAR_WIDTH = 260;

export function migrateDefaultTask(doc: LiveSettings, store: Store, os: ShellPlatform['os']): void {
  migrateOnce(store, 'taskDefaultsVersion', TASK_DEFAULTS_VERSION, from => {
    const stored = doc.defaultTask;
    if (!stored) return;
    doc.defaultTask = currentDefaultTask(stored, from, os);
    if (doc.defaultTask !== stored) store.setSetting('settings', doc);
  });
}

export function migrateDocument(doc: LiveSettings, store: Store): void {
  migrateOnce(store, 'settingsVersion', SETTINGS_VERSION, from => {
    if (migrateSettingsDocument(doc, from)) store.setSetting('settings', doc);
  });
}

/** Changes the document itself, and tells whether it did. */
function migrateSettingsDocument(doc: LiveSettings, from: number): boolean {
  let changed = false;
  if (from < 1) {
    if (doc.sidebarWidth === LEGACY_SIDEBAR_WIDTH) {
      delete doc.sidebarWidth;
      changed = true;
    }
    if (hidesSteps(doc)) {
      doc.stepDetails = 'summary';
      changed = true;
    }
  }
  return changed;
}

/** A choice that is offered no longer. */
function hidesSteps({ stepDetails }: { readonly stepDetails?: unknown }): boolean {
  return stepDetails === 'hidden';
}

function currentDefaultTask(
  stored: TaskSettings,
  from: number,
  os: ShellPlatform['os'],
): TaskSettings {
  let task = stored;
  if (from < 3) task = adoptTaskDefaults(task, os);
  if (from < 4 && task.isolation !== 'none') task = withIsolation(task, 'none');
  if (from < 5 && task.approvals === 'auto-read') task = { ...task, approvals: 'auto' };
  if (task.modelId === LEGACY_DEFAULT_MODEL_ID) task = { ...task, modelId: '' };
  return task;
}

/** The version and what it stands for land together. */
function migrateOnce(
  store: Store,
  versionKey: string,
  current: number,
  migrate: (from: number) => void,
): void {
  const stored = storedVersion(store, versionKey);
  if (typeof stored === 'number' && stored >= current) return;
  store.atomic(() => {
    // Nobody knows what such a profile has been through: an old step could undo the user's choice.
    if (stored !== 'unreadable') migrate(stored);
    store.setSetting(versionKey, current);
  });
}

function storedVersion(store: Store, key: string): number | 'unreadable' {
  const value = store.getSetting(key, null);
  if (typeof value === 'number') return value;
  return store.settingKeys(key).includes(key) ? 'unreadable' : 0;
}
