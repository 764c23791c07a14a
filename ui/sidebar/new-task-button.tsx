import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { SidebarRow } from './sidebar-row.tsx';

/** A row, or only its icon. */
export function NewTaskButton({ compact = false }: { readonly compact?: boolean }) {
  const t = useT();
  const { chats } = useApp();
  const active = useStore(({ ui, activeChatId }) => ui.view === 'task' && activeChatId === null);
  const label = t('chats.new');
  const shared = {
    active,
    title: `${label} (${t('shortcuts.newTask')})`,
    onClick: () => chats.newChat(),
  };
  if (compact) return <IconButton icon="plus" label={label} {...shared} />;
  return (
    <SidebarRow {...shared}>
      <Icon name="plus" />
      {label}
    </SidebarRow>
  );
}
