/** The settings that nobody can do without, as items of the account menu until they have a dialog. */
import { useState } from 'react';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import type { RowAction } from '../kit/overlays/use-row-menu.tsx';
import { ArchiveDialog } from './archive-dialog.tsx';

const THEMES = [
  ['system', 'monitor'],
  ['light', 'sun'],
  ['dark', 'moon'],
] as const;
const LANGUAGES = ['ru', 'en'] as const;

export function useMenuSettings() {
  const t = useT();
  const { settings } = useApp();
  const theme = useStore(({ settings: { theme } }) =>
    theme === 'light' || theme === 'dark' ? theme : 'system',
  );
  const [archiveOpen, setArchiveOpen] = useState(false);
  const actions: readonly RowAction[] = [
    {
      id: 'archive',
      heading: t('account.settings'),
      label: t('settings.archive'),
      icon: 'box',
      run: () => setArchiveOpen(true),
    },
    ...THEMES.map(([id, icon], index) => ({
      id,
      icon,
      ...(index === 0 && { separatorBefore: true, heading: t('settings.appearance.theme') }),
      label: t(`settings.appearance.theme.${id}`),
      checked: id === theme,
      run: () => settings.setTheme(id),
    })),
    ...LANGUAGES.map((id, index) => ({
      id,
      ...(index === 0 && { separatorBefore: true, heading: t('settings.appearance.language') }),
      label: t(`settings.appearance.language.${id}`),
      checked: id === t.language,
      run: () => settings.patchSettings({ language: id }),
    })),
  ];
  return {
    actions,
    element: archiveOpen && <ArchiveDialog onClose={() => setArchiveOpen(false)} />,
  };
}
