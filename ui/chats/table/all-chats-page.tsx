/** Every chat that isn't put away, to be searched, filtered and put in order. */
import { useMemo, useState } from 'react';
import {
  CHAT_STATUS_FILTERS,
  type ChatStatusFilter,
  chatFilterCounts,
  filterChats,
  NO_PROJECT_FILTER,
} from '../../../src/application/chats/chat-filter.ts';
import { groupChatsByDay } from '../../../src/application/chats/chat-list.ts';
import {
  filterPeerChats,
  listedPeerChats,
  peerChatMatches,
} from '../../../src/application/computers/listed-peer-chats.ts';
import { chatTitleText } from '../../../src/application/texts/title-texts.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { isListed } from '../../../src/domain/chats/chat-rules.ts';
import { type PeerComputer, peerProjectPath } from '../../../src/domain/computers/peers.ts';
import { useStore } from '../../app/app-context.tsx';
import { useNow } from '../../app/use-now.ts';
import { useT } from '../../app/use-t.ts';
import { useSelection } from '../../bulk/use-selection.ts';
import { usePeerViews } from '../../computers/use-peer-views.ts';
import { EmptyState } from '../../kit/empty-state.tsx';
import { Page } from '../../kit/page.tsx';
import { SegmentedControl } from '../../kit/segmented-control.tsx';
import { Select, type SelectOption } from '../../kit/select.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { useProjects } from '../../projects/use-projects.ts';
import { ChatTable, ownChatIds, type TableChat } from './chat-table.tsx';
import { useChatBulkActions } from './use-chat-bulk-actions.tsx';
import './all-chats-page.css';

const MINUTE = 60_000;

export default function AllChatsPage() {
  const t = useT();
  const now = useNow(MINUTE);
  const all = useStore(state => state.chats);
  const chatProjects = useStore(state => state.settings.chatProjects);
  const [query, setQuery] = useState('');
  const [status, setStatus] = useState<ChatStatusFilter>('all');
  const [chosenProject, setProject] = useState('');

  const computers = usePeerViews();
  const listed = useMemo(() => all.filter(isListed), [all]);
  const peerChats = useMemo(() => listedPeerChats(computers), [computers]);
  const counts = useMemo(() => chatFilterCounts(listed), [listed]);
  const countOf = (filter: ChatStatusFilter) =>
    counts[filter] + peerChats.filter(({ chat }) => peerChatMatches(chat, filter)).length;
  const projects = useProjectOptions(listed, computers);
  const project = projects.some(({ value }) => value === chosenProject) ? chosenProject : '';
  const groups = useMemo(() => {
    const titleOf = (chat: Pick<ChatRecord, 'title' | 'titleLabel'>) => chatTitleText(t, chat);
    const filter = { query, status, project };
    const shown: readonly TableChat[] = [
      ...filterChats(listed, filter, chatProjects, titleOf),
      ...filterPeerChats(peerChats, filter, titleOf),
    ];
    return groupChatsByDay(shown, now).map(group => ({
      ...group,
      title: t(`chats.group.${group.key}`),
    }));
  }, [t, listed, peerChats, query, status, project, chatProjects, now]);
  const ids = useMemo(() => groups.flatMap(({ chats }) => ownChatIds(chats)), [groups]);
  const selection = useSelection(ids);
  const bulk = useChatBulkActions(selection);

  return (
    <Page title={t('chats.all.title')}>
      <div className="all-chats-tools">
        <TextField
          type="search"
          icon="search"
          className="all-chats-search"
          placeholder={t('chats.all.search')}
          aria-label={t('chats.all.search')}
          value={query}
          autoFocus
          onChange={event => setQuery(event.currentTarget.value)}
        />
        <Select
          className="all-chats-project"
          label={t('chats.filter.project')}
          options={projects}
          value={project}
          onChange={setProject}
        />
      </div>
      <SegmentedControl
        label={t('chats.all.title')}
        options={CHAT_STATUS_FILTERS.map(value => ({
          value,
          label: (
            <>
              {t(`chats.filter.${value}`)} <span className="all-chats-count">{countOf(value)}</span>
            </>
          ),
        }))}
        value={status}
        onChange={setStatus}
      />
      {groups.length === 0 ? (
        <EmptyState icon="search" title={t('chats.all.empty')} />
      ) : (
        <ChatTable groups={groups} now={now} selection={selection} showPlace showProject />
      )}
      {bulk.element}
    </Page>
  );
}

/** Of two folders with the same name their paths tell which is which. */
function useProjectOptions(
  chats: readonly ChatRecord[],
  computers: readonly PeerComputer[],
): readonly SelectOption<string>[] {
  const t = useT();
  const projects = useProjects(chats);
  return useMemo(
    () => [
      { value: '', label: t('chats.filter.anyProject') },
      ...projects.map(({ path, name, named }) => ({
        value: path,
        label: name,
        hint: named ? undefined : path,
      })),
      ...computers.flatMap(({ device, chats: theirs }) =>
        [...new Set(theirs.flatMap(chat => chat.project || []))].map(name => ({
          value: peerProjectPath(device.id, name),
          label: `${name} · ${device.name}`,
        })),
      ),
      { value: NO_PROJECT_FILTER, label: t('chats.filter.noProject') },
    ],
    [t, projects, computers],
  );
}
