import {
  DONE_PROGRESS,
  NEW_PROGRESS,
  normalizeProgress,
  type OnboardingProgress,
} from '../../../domain/onboarding/onboarding.ts';
import type { Preferences } from '../../../domain/settings/settings-document.ts';
import { languageOfLocale } from '../../../shared/area-texts.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { ServiceEmitter } from '../../services/log/service-emitter.ts';
import type { Store } from '../../services/store/store.ts';
import type { ShellPlatform } from '../shell-platform.ts';
import { migrateDefaultTask, migrateDocument } from './migrations.ts';
import type { LiveSettings, SettingsService } from './settings-service.ts';

/** What the settings need of the desktop. */
export type SettingsPlatform = Pick<
  ShellPlatform,
  'os' | 'locale' | 'packaged' | 'setTheme' | 'launchAtLogin'
>;

/** Loads the profile's settings, brings them up to date and lets theme and login item follow. */
export function createSettings(platform: SettingsPlatform, store: Store): SettingsService {
  const doc = storedSettings(store);
  migrateDefaultTask(doc, store, platform.os);
  beginOnboarding(doc, store);
  migrateDocument(doc, store);

  const switches = platform.packaged ? {} : process.env;
  const onboardingSwitch = switches.TARN_VERDAL_ONBOARDING;
  const queue = new SerialQueue<'settings'>();
  const preferenceEvents = new ServiceEmitter<Preferences>();

  applyTheme();
  let launchesAtLogin = doc.launchAtLogin ?? false;
  platform.launchAtLogin(launchesAtLogin);

  const service: SettingsService = {
    doc,
    language: () => ((doc.language ?? systemLanguage(platform)) === 'en' ? 'en' : 'ru'),
    preferences: () => ({
      closeToTray: doc.closeToTray ?? true,
      language: service.language(),
      errorReports: doc.errorReports ?? true,
    }),
    onboardingLoad: () => onboardingProgress(store, onboardingSwitch),
    queued: action => queue.run('settings', action),
    write: (snapshot = doc) => store.setSetting('settings', snapshot),
    change(fields) {
      service.write({ ...doc, ...fields });
      Object.assign(doc, fields);
    },
    onPreferences(listener) {
      preferenceEvents.subscribe(listener);
    },
    applyPreferences() {
      applyTheme();
      const wanted = doc.launchAtLogin ?? false;
      if (wanted !== launchesAtLogin) {
        launchesAtLogin = wanted;
        platform.launchAtLogin(wanted);
      }
      preferenceEvents.emit(service.preferences());
    },
    quietNotifications: switches.TARN_VERDAL_QUIET_NOTIFICATIONS === '1',
  };
  return service;

  function applyTheme(): void {
    const { theme } = doc;
    platform.setTheme(theme === 'light' || theme === 'dark' ? theme : 'system');
  }
}

function storedSettings(store: Store): LiveSettings {
  // The store gives documents only, and every field passed the validators before it was stored.
  const doc = store.getSetting('settings', {}) as LiveSettings;
  if (doc.connectors) {
    // No connection outlives the process that made it.
    doc.connectors = doc.connectors.map(connector =>
      connector.catalogId !== undefined || connector.hosted !== undefined
        ? { ...connector, status: 'unknown' }
        : connector,
    );
  }
  return doc;
}

/** Whoever had settings or chats before the first step has found their way without it. */
function beginOnboarding(doc: LiveSettings, store: Store): void {
  const progress = normalizeProgress(store.getSetting('onboarding', null));
  if (progress?.done || progress?.step) return;
  const existingUser = Object.keys(doc).length > 0 || store.listChats().length > 0;
  store.setSetting('onboarding', existingUser ? DONE_PROGRESS : NEW_PROGRESS);
}

function onboardingProgress(store: Store, forced: string | undefined): OnboardingProgress {
  if (forced === 'done') return DONE_PROGRESS;
  const progress = normalizeProgress(store.getSetting('onboarding', null)) ?? DONE_PROGRESS;
  return forced === 'new' && progress.done ? NEW_PROGRESS : progress;
}

function systemLanguage({ locale }: Pick<ShellPlatform, 'locale'>) {
  return locale && languageOfLocale(locale);
}
