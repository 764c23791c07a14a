/** What the list at the side of the settings holds, and which section is shown. */
import type { Capabilities } from '../../../src/application/ports/capabilities.ts';
import {
  isSettingsSectionAvailable,
  type SettingsSectionId,
} from '../../../src/application/settings/settings-sections.ts';
import { hasTextKey, type Translator } from '../../../src/application/texts/translator.ts';
import type { IconName } from '../../kit/icon-paths.ts';
import {
  SETTINGS_GROUPS,
  SETTINGS_SECTIONS,
  type SettingsGroupId,
  type SettingsSection,
} from '../sections.ts';

interface NavGroup {
  readonly id: SettingsGroupId;
  readonly sections: readonly { readonly id: SettingsSectionId; readonly icon: IconName }[];
}

interface ShownSection {
  readonly id: SettingsSectionId;
  readonly section: SettingsSection;
}

/** A group without sections is left out. */
export function settingsNavGroups(capabilities: Capabilities): readonly NavGroup[] {
  const listed = availableSections(capabilities).filter(({ section }) => !section.unlisted);
  return SETTINGS_GROUPS.map(group => ({
    id: group,
    sections: listed
      .filter(({ section }) => section.group === group)
      .map(({ id, section: { icon } }) => ({ id, icon })),
  })).filter(({ sections }) => sections.length > 0);
}

/** The section that was asked for, else the first. */
export function sectionToShow(asked: SettingsSectionId, capabilities: Capabilities): ShownSection {
  const sections = availableSections(capabilities);
  const shown = sections.find(({ id }) => id === asked) ?? sections[0];
  if (!shown) throw new Error('No settings to show');
  return shown;
}

export function navigationLabel(t: Translator, id: SettingsSectionId): string {
  const short = `settings.nav.${id}`;
  return t(hasTextKey(short) ? short : `settings.${id}`);
}

function availableSections(capabilities: Capabilities): readonly ShownSection[] {
  return (Object.entries(SETTINGS_SECTIONS) as [SettingsSectionId, SettingsSection][])
    .filter(([id]) => isSettingsSectionAvailable(id, capabilities))
    .map(([id, section]) => ({ id, section }));
}
