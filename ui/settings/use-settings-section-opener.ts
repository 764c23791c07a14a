import {
  isSettingsSectionAvailable,
  type SettingsSectionId,
} from '../../src/application/settings/settings-sections.ts';
import { useApp } from '../app/app-context.tsx';
import { usePeerChat } from '../computers/peer-chat-context.ts';

/** Null where the section makes no sense: what would lead there is then left out. */
export function useSettingsSectionOpener(section: SettingsSectionId): (() => void) | null {
  const app = useApp();
  // The settings of a computer that is only followed are not shown here.
  const isFollowed = usePeerChat() !== null;
  if (isFollowed || !isSettingsSectionAvailable(section, app.capabilities)) return null;
  return () => app.openSettings(section);
}
