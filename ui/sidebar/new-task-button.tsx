import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { SidebarRow } from './sidebar-row.tsx';

interface NewTaskButtonProps {
  /** Only the icon. */
  readonly compact?: boolean;
  readonly title?: string;
  readonly onClick?: () => void;
}

export function NewTaskButton({ compact = false, title, onClick }: NewTaskButtonProps) {
  const t = useT();
  const { chats } = useApp();
  const active = useStore(({ ui, activeChatId }) => ui.view === 'task' && activeChatId === null);
  const label = t('chats.new');
  const shared = {
    active,
    title: title ?? `${label} (${t('shortcuts.newTask')})`,
    onClick: onClick ?? (() => chats.newChat()),
  };
  if (compact) return <IconButton icon="plus" label={label} {...shared} />;
  return (
    <SidebarRow {...shared}>
      <Icon name="plus" />
      {label}
    </SidebarRow>
  );
}
