/**
 * The pages of the settings. A new one is one entry here: the dialog lists it in its group, in this
 * order, and the search finds what the entry names.
 */
import type { ComponentType } from 'react';
import type { SettingsSectionId } from '../../src/application/settings/settings-sections.ts';
import type { IconName } from '../kit/icon-paths.ts';
import { AppearanceSection } from './appearance/appearance-section.tsx';
import type { SearchLabels } from './search/search-labels.ts';

export const SETTINGS_GROUPS = ['account', 'agent', 'access', 'places', 'app'] as const;

export type SettingsGroupId = (typeof SETTINGS_GROUPS)[number];

export interface SettingsSection {
  readonly group: SettingsGroupId;
  readonly icon: IconName;
  /** Reads what it needs from the store; it may keep state of its own, which a search doesn't end. */
  readonly component: ComponentType;
  /** What the search finds in it: texts that stand on the page as they are, each on its setting. */
  readonly search?: SearchLabels;
  /** Can be opened by its id only. */
  readonly unlisted?: true;
}

export const SETTINGS_SECTIONS: { readonly [Id in SettingsSectionId]?: SettingsSection } = {
  appearance: {
    group: 'app',
    icon: 'sun',
    component: AppearanceSection,
    search: () => [
      'settings.appearance.theme',
      'settings.appearance.density',
      'settings.appearance.language',
      'settings.appearance.stepDetails',
    ],
  },
};
