import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { SidebarRow } from './sidebar-row.tsx';

/** A row, or only its icon. */
export function SearchButton({ compact = false }: { readonly compact?: boolean }) {
  const t = useT();
  const app = useApp();
  const active = useStore(({ ui }) => ui.searchOpen);
  const label = t('nav.search');
  const shared = {
    active,
    title: `${label} (${t('shortcuts.search')})`,
    'aria-haspopup': 'dialog',
    onClick: () => app.openSearch(),
  } as const;
  if (compact) return <IconButton icon="search" label={label} {...shared} />;
  return (
    <SidebarRow {...shared}>
      <Icon name="search" />
      {label}
    </SidebarRow>
  );
}
