/** How a chat looks in the sidebar: its title, and marks for what goes on in it. */
import type { KeyboardEvent, MouseEvent, ReactNode, Ref } from 'react';
import type { ChatStatus } from '../../src/domain/chats/chat-records.ts';
import { useT } from '../app/use-t.ts';
import { chatStatusIcon } from '../kit/chat-status-icon.ts';
import { FadeText } from '../kit/fade-text.tsx';
import { Icon } from '../kit/icon.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { StatusIcon } from '../kit/status-marks.tsx';
import { SidebarRow } from './sidebar-row.tsx';

interface SidebarChatRowProps {
  readonly buttonRef?: Ref<HTMLButtonElement>;
  readonly title: string;
  /** The second line of the tooltip. */
  readonly folder?: string | null;
  readonly active: boolean;
  readonly pinned?: boolean;
  readonly queued?: number;
  readonly status: ChatStatus;
  /** How many decisions a chat of another computer waits for. */
  readonly waiting?: number;
  /** Where the chat runs. */
  readonly place: ReactNode;
  readonly depth?: number;
  readonly forks?: { readonly count: number; readonly open: boolean; onToggle(): void } | null;
  readonly onSelect: () => void;
  /** Absent: nothing else can be done with the chat here. */
  readonly onMenu?: (event: MouseEvent<HTMLElement>, atPointer: boolean) => void;
  readonly onKeyDown?: (event: KeyboardEvent) => void;
}

export function SidebarChatRow({
  buttonRef,
  title,
  folder = null,
  active,
  pinned = false,
  queued = 0,
  status,
  waiting = 0,
  place,
  depth = 0,
  forks = null,
  onSelect,
  onMenu,
  onKeyDown,
}: SidebarChatRowProps) {
  const t = useT();
  const queueLabel = t('queue.count', { count: queued });
  return (
    <SidebarRow
      ref={buttonRef}
      title={folder ? `${title}\n${folder}` : title}
      active={active}
      depth={depth}
      onClick={onSelect}
      onContextMenu={event => onMenu?.(event, true)}
      onKeyDown={onKeyDown}
      actions={
        onMenu && (
          <IconButton
            icon="more"
            size="xs"
            label={t('common.more')}
            aria-haspopup="menu"
            onClick={event => onMenu(event, false)}
          />
        )
      }
      toggle={
        forks && (
          <IconButton
            icon={forks.open ? 'chevronDown' : 'chevronRight'}
            size="xs"
            label={t('chats.forks', { count: forks.count })}
            aria-expanded={forks.open}
            onClick={forks.onToggle}
          />
        )
      }
    >
      {pinned && <Icon name="pin" size={14} />}
      <FadeText text={title} deferMeasurement>
        {title}
      </FadeText>
      {place}
      {queued > 0 && (
        <span className="sidebar-row-mark" role="img" aria-label={queueLabel} title={queueLabel}>
          <Icon name="list" size={14} />
          {queued}
        </span>
      )}
      <StatusMark status={status} waiting={waiting} />
    </SidebarRow>
  );
}

/** A chat that has come to its end needs nobody's eye. */
function StatusMark({
  status,
  waiting,
}: Required<Pick<SidebarChatRowProps, 'status' | 'waiting'>>) {
  const t = useT();
  if (waiting > 0) {
    const waitingLabel = t('peers.waitingCount', { count: waiting });
    return <StatusIcon icon="hand" tone="warn" size={14} label={waitingLabel} />;
  }
  const label = t(`chats.status.${status}`);
  if (status === 'running') {
    return <StatusIcon icon="spinner" tone="info" size={14} label={label} />;
  }
  const mark = (status === 'awaiting' || status === 'error') && chatStatusIcon(status);
  return mark && <StatusIcon {...mark} label={label} size={14} />;
}
