/** The way to the settings, and to the archive until it is one of them. */
import { useState } from 'react';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import type { RowAction } from '../kit/overlays/use-row-menu.tsx';
import { ArchiveDialog } from './archive-dialog.tsx';

export function useMenuSettings() {
  const t = useT();
  const app = useApp();
  const [archiveOpen, setArchiveOpen] = useState(false);
  const actions: readonly RowAction[] = [
    {
      id: 'settings',
      label: t('account.settings'),
      hint: t('shortcuts.settings'),
      icon: 'settings',
      run: () => app.openSettings(),
    },
    {
      id: 'archive',
      label: t('settings.archive'),
      icon: 'box',
      run: () => setArchiveOpen(true),
    },
  ];
  return {
    actions,
    element: archiveOpen && <ArchiveDialog onClose={() => setArchiveOpen(false)} />,
  };
}
