/** The sidebar of another computer, as far as this one has read its projects and chats. */
import { useMemo } from 'react';
import { absenceText } from '../../../src/application/computers/device-texts.ts';
import { peerProjects } from '../../../src/application/computers/peer-projects.ts';
import { formatShortTime } from '../../../src/application/texts/formats.ts';
import { chatTitleText } from '../../../src/application/texts/title-texts.ts';
import type { PeerChat, PeerView } from '../../../src/domain/computers/peer-views.ts';
import { peerProjectPath } from '../../../src/domain/computers/peers.ts';
import type { RemoteDevice } from '../../../src/domain/computers/remote-control.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { CompactPlaceBadge } from '../../frame/place-badge.tsx';
import { EmptyState } from '../../kit/empty-state.tsx';
import { FadeText } from '../../kit/fade-text.tsx';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { NewTaskButton } from '../../sidebar/new-task-button.tsx';
import { sidebarArrowKey } from '../../sidebar/row-focus.ts';
import { SearchButton } from '../../sidebar/search-button.tsx';
import { SidebarChatRow } from '../../sidebar/sidebar-chat-row.tsx';
import { SidebarGroup } from '../../sidebar/sidebar-group.tsx';
import { SidebarRow } from '../../sidebar/sidebar-row.tsx';
import { ViewRows } from '../../sidebar/view-rows.tsx';
import './peer-sidebar.css';

const RECENT_CHATS_SHOWN = 10;
const NO_CHATS: readonly PeerChat[] = [];

export function PeerSidebar({ deviceId }: { readonly deviceId: string }) {
  const t = useT();
  const app = useApp();
  const device = useStore(({ peers }) => peers.state.devices.find(({ id }) => id === deviceId));
  const view = useStore(({ peers }) => peers.views[deviceId]);
  const read = view?.chats ?? NO_CHATS;
  const chats = useMemo(() => read.toSorted((a, b) => b.updatedAt - a.updatedAt), [read]);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the rows in it
    <div className="sidebar-rows" onKeyDown={event => sidebarArrowKey(event, event.currentTarget)}>
      <div className="sidebar-pages">
        <NewTaskButton title={t('peers.newTaskHere')} onClick={() => app.newTask()} />
        <SearchButton />
        <ViewRows />
      </div>
      <div className="sidebar-scroll">
        {device && <StatusNote device={device} view={view} />}
        <Projects deviceId={deviceId} chats={chats} isRead={view !== undefined} />
        <SidebarGroup title={t('nav.recent')} flag="recentCollapsed">
          {!view && <LoadingBox className="sidebar-note" label={t('peers.loading')} />}
          {view && chats.length === 0 && <EmptyState hint={t('peers.noChats')} />}
          <ul className="sidebar-list">
            {chats.slice(0, RECENT_CHATS_SHOWN).map(chat => (
              <li key={chat.id}>
                <ChatRow deviceId={deviceId} chat={chat} />
              </li>
            ))}
          </ul>
          {chats.length > RECENT_CHATS_SHOWN && (
            <button
              type="button"
              className="sidebar-show-all"
              onClick={() => app.showView('chats')}
            >
              {`${t('nav.showAll')} (${chats.length})`}
              <Icon name="arrowRight" size={12} />
            </button>
          )}
        </SidebarGroup>
      </div>
    </div>
  );
}

interface StatusNoteProps {
  readonly device: RemoteDevice;
  readonly view: PeerView | undefined;
}

/** Why what is shown may be old. */
function StatusNote({ device, view }: StatusNoteProps) {
  const t = useT();
  const { peers } = useApp();
  const absence = absenceText(t, device);
  const isFailed = view !== undefined && view.error !== null;
  if (absence === null && !isFailed) return null;
  const snapshotAt = view?.snapshotAt ?? null;
  return (
    <div className="peer-note" role="status">
      <Icon name={device.presence === 'sleeping' ? 'moon' : 'wifiOff'} />
      <span className="peer-note-text">
        {absence ?? t('peers.unreachable')}
        {snapshotAt !== null && (
          <small>{t('peers.snapshotAt', { time: formatShortTime(snapshotAt, t.language) })}</small>
        )}
      </span>
      <IconButton
        icon="refresh"
        size="xs"
        label={t('common.retry')}
        onClick={() => peers.refresh()}
      />
    </div>
  );
}

interface ProjectsProps {
  readonly deviceId: string;
  readonly chats: readonly PeerChat[];
  readonly isRead: boolean;
}

function Projects({ deviceId, chats, isRead }: ProjectsProps) {
  const t = useT();
  const app = useApp();
  const shown = useStore(({ ui }) => (ui.view === 'project' ? ui.projectPath : null));
  const projects = useMemo(() => peerProjects(chats), [chats]);
  return (
    <SidebarGroup title={t('nav.projects')} flag="projectsCollapsed">
      {isRead && projects.length === 0 && <p className="sidebar-note">{t('nav.projectsEmpty')}</p>}
      <ul className="sidebar-list">
        {projects.map(({ name, server }) => {
          const path = peerProjectPath(deviceId, name);
          return (
            <li key={name}>
              <SidebarRow
                title={name}
                active={path === shown}
                onClick={() => app.projects.openProject(path)}
              >
                <Icon name="folder" />
                <FadeText text={name}>{name}</FadeText>
                {server !== null && <CompactPlaceBadge server={server} />}
              </SidebarRow>
            </li>
          );
        })}
      </ul>
    </SidebarGroup>
  );
}

function ChatRow({ deviceId, chat }: { readonly deviceId: string; readonly chat: PeerChat }) {
  const t = useT();
  const app = useApp();
  const active = useStore(
    ({ ui, peers }) =>
      ui.view === 'peer' && peers.active?.deviceId === deviceId && peers.active.chatId === chat.id,
  );
  return (
    <SidebarChatRow
      title={chatTitleText(t, chat)}
      active={active}
      status={chat.status}
      waiting={chat.waiting}
      place={chat.server && <CompactPlaceBadge server={chat.server} />}
      onSelect={() => void app.openPeerChat(deviceId, chat.id)}
    />
  );
}
