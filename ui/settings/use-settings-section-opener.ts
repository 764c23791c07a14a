import {
  isSettingsSectionAvailable,
  type SettingsSectionId,
} from '../../src/application/settings/settings-sections.ts';
import { useApp } from '../app/app-context.tsx';

/** Null where the section makes no sense: what would lead there is then left out. */
export function useSettingsSectionOpener(section: SettingsSectionId): (() => void) | null {
  const app = useApp();
  if (!isSettingsSectionAvailable(section, app.capabilities)) return null;
  return () => app.openSettings(section);
}
