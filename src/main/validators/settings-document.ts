/** The checks of the settings document: what pages send, and what is about to be stored. */
import type { SettingsDocument, SettingsSaveBaseline } from '../../domain/settings-document.ts';

/** Over-long lists and maps are cut, or refused when strict. */
export function appSettings(_value: unknown, _strict = false): SettingsDocument {
  throw new Error('not written yet');
}

export function settingsSaveBaseline(_value: unknown, _strict = false): SettingsSaveBaseline {
  throw new Error('not written yet');
}

/** What a page sees of a document whose lists are longer than they may be today. */
export function legacySettingsForClient(_document: SettingsDocument): SettingsDocument {
  throw new Error('not written yet');
}
