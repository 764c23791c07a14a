import { NO_LANGUAGE_CONSENT } from '../../src/domain/language-tools/language-tools.ts';
import type { LanguageServerConsent } from '../../src/domain/settings/settings-document.ts';
import { useApp, useStore } from '../app/app-context.tsx';

/** Which language servers the user lets the engine download, and how to change that. */
export function useLanguageServerSettings(): readonly [
  LanguageServerConsent,
  (consent: LanguageServerConsent) => void,
] {
  const { settings } = useApp();
  const consent = useStore(state => state.settings.languageServers ?? NO_LANGUAGE_CONSENT);
  return [consent, languageServers => settings.patchSettings({ languageServers })];
}
