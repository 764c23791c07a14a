import type { MouseEvent } from 'react';
import { folderName } from '../../../src/application/projects/derive-projects.ts';
import { serverDisplayName, serverKind } from '../../../src/application/servers/server-names.ts';
import { relativeTimeText } from '../../../src/application/texts/formats.ts';
import { chatTitleText } from '../../../src/application/texts/title-texts.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { chatProjectPath, projectKey } from '../../../src/domain/projects/projects.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { BulkCheckbox } from '../../bulk/bulk-checkbox.tsx';
import type { Selection } from '../../bulk/use-selection.ts';
import { PlaceBadge } from '../../frame/place-badge.tsx';
import { classNames } from '../../kit/class-names.ts';
import { FadeText } from '../../kit/fade-text.tsx';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { IconLabel } from '../../kit/icon-label.tsx';
import type { OpenRowMenu } from '../../kit/overlays/use-row-menu.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import { ChatCost } from './chat-cost.tsx';

interface ChatTableRowProps {
  readonly chat: ChatRecord;
  readonly now: number;
  readonly selection: Selection;
  readonly showPlace: boolean;
  readonly showProject: boolean;
  readonly onMenu: OpenRowMenu<ChatRecord>;
}

export function ChatTableRow({
  chat,
  now,
  selection,
  showPlace,
  showProject,
  onMenu,
}: ChatTableRowProps) {
  const t = useT();
  const { chats } = useApp();
  const title = chatTitleText(t, chat);
  const isSelected = selection.has(chat.id);
  const press = ({ shiftKey }: MouseEvent) => {
    if (selection.selecting) selection.toggle(chat.id, shiftKey);
    else chats.selectChat(chat.id);
  };
  return (
    <li
      className={classNames(
        'chat-table-row',
        isSelected && 'is-selected',
        chat.status === 'awaiting' && 'is-awaiting',
      )}
    >
      <button
        type="button"
        className="chat-table-cells"
        title={title}
        onClick={press}
        onContextMenu={event => onMenu(chat, event, true)}
      >
        <ChatName chat={chat} title={title} hasPlaceColumn={showPlace} />
        {showPlace && <ChatPlace chat={chat} />}
        {showProject && <ChatProject chat={chat} />}
        <ChatCost cost={chat.cost} pending={chat.costPending} className="chat-table-cost" />
        <ChatTime chat={chat} now={now} />
      </button>
      <BulkCheckbox
        state={isSelected ? 'true' : 'false'}
        label={t('bulk.selectRow', { title })}
        onToggle={shift => selection.toggle(chat.id, shift)}
      />
      <IconButton
        icon="more"
        size="xs"
        label={t('common.more')}
        aria-haspopup="menu"
        onClick={event => onMenu(chat, event, false)}
      />
    </li>
  );
}

interface ChatNameProps {
  readonly chat: ChatRecord;
  readonly title: string;
  readonly hasPlaceColumn: boolean;
}

function ChatName({ chat, title, hasPlaceColumn }: ChatNameProps) {
  const t = useT();
  const connections = useStore(state => state.remoteConnections);
  return (
    <span className="chat-table-name">
      {chat.pinned && <Icon name="pin" size={14} />}
      <FadeText text={title} deferMeasurement>
        {title}
      </FadeText>
      {chat.status === 'running' && <Spinner label={t('chats.status.running')} />}
      {!hasPlaceColumn && (
        <PlaceBadge compact target={chat.settings.executionTarget} connections={connections} />
      )}
    </span>
  );
}

function ChatPlace({ chat }: { readonly chat: ChatRecord }) {
  const t = useT();
  const target = chat.settings.executionTarget;
  const remote = target?.kind === 'remote' ? target : null;
  const connection = useStore(state =>
    state.remoteConnections.find(({ id }) => id === remote?.connectionId),
  );
  const className = 'chat-table-place';
  if (!remote) {
    const title = t('project.home.local');
    const text = t('search.place.local');
    return <IconLabel className={className} icon="monitor" text={text} title={title} />;
  }
  if (!connection) {
    const text = t('project.home.serverUnavailable');
    return <IconLabel className={className} icon="server" text={text} title={text} />;
  }
  const name = serverDisplayName(t, connection);
  const title = t('project.home.onServer', { name });
  return (
    <IconLabel className={className} icon={serverKind(connection)} text={name} title={title} />
  );
}

function ChatProject({ chat }: { readonly chat: ChatRecord }) {
  const t = useT();
  const key = useStore(({ settings }) => chatProjectPath(chat, settings.chatProjects));
  const name = useStore(
    ({ settings }) => settings.projects.find(project => projectKey(project) === key)?.name,
  );
  if (key === null) return <span className="chat-table-project">{t('chats.noProject')}</span>;
  const text = name || folderName(key);
  return (
    <IconLabel className="chat-table-project is-known" icon="folder" text={text} title={text} />
  );
}

function ChatTime({ chat, now }: { readonly chat: ChatRecord; readonly now: number }) {
  const t = useT();
  const { status, updatedAt } = chat;
  const isMarked = status === 'awaiting' || status === 'error';
  return (
    <span className={classNames('chat-table-time', isMarked && `is-${status}`)}>
      {isMarked ? t(`chats.status.${status}`) : relativeTimeText(t, updatedAt, now)}
    </span>
  );
}
