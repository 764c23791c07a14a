/** Chats with their place, project, cost and age; of thousands only those near the screen are drawn. */
import { useMemo } from 'react';
import type { ListedPeerChat } from '../../../src/application/computers/listed-peer-chats.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { useT } from '../../app/use-t.ts';
import { BulkCheckbox } from '../../bulk/bulk-checkbox.tsx';
import type { Selection } from '../../bulk/use-selection.ts';
import { classNames } from '../../kit/class-names.ts';
import { WindowedList } from '../../kit/windowed-list.tsx';
import { useChatMenu } from '../use-chat-menu.tsx';
import { ChatTableRow } from './chat-table-row.tsx';
import { PeerChatRow } from './peer-chat-row.tsx';
import './chat-table.css';

const ROW_HEIGHT = 40;
/** Lines come and go in blocks: a chat that moves to the top shifts thousands, but few blocks are drawn. */
const BLOCK_LINES = 12;

export type TableChat = ChatRecord | ListedPeerChat;

interface ChatTableGroup {
  readonly key: string;
  /** Absent for the only group of a table. */
  readonly title?: string;
  readonly chats: readonly TableChat[];
}

interface ChatTableProps {
  readonly groups: readonly ChatTableGroup[];
  /** The moment that ages are counted from. */
  readonly now: number;
  readonly selection: Selection;
  readonly showPlace?: boolean;
  readonly showProject?: boolean;
}

type Line = TableChat | ChatTableGroup;

export function ChatTable({
  groups,
  now,
  selection,
  showPlace = false,
  showProject = false,
}: ChatTableProps) {
  const menu = useChatMenu();
  const blocks = useMemo(() => blocksOf(groups), [groups]);
  const renderBlock = (lines: readonly Line[]) => (
    <ul className="chat-table-block">
      {lines.map(line =>
        'chats' in line ? (
          <GroupHeading key={line.key} group={line} selection={selection} />
        ) : 'device' in line ? (
          <PeerChatRow
            key={line.id}
            listed={line}
            now={now}
            selecting={selection.selecting}
            showPlace={showPlace}
            showProject={showProject}
          />
        ) : (
          <ChatTableRow
            key={line.id}
            chat={line}
            now={now}
            selection={selection}
            showPlace={showPlace}
            showProject={showProject}
            onMenu={menu.open}
          />
        ),
      )}
    </ul>
  );
  return (
    <div
      className={classNames(
        'chat-table',
        showPlace && 'has-places',
        showProject && 'has-projects',
        selection.selecting && 'is-selecting',
      )}
    >
      <WindowedList
        items={blocks}
        itemKey={positionOf}
        renderItem={renderBlock}
        estimate={heightOf}
        threshold={4}
      />
      {menu.element}
    </div>
  );
}

interface GroupHeadingProps {
  readonly group: ChatTableGroup;
  readonly selection: Selection;
}

function GroupHeading({ group: { title = '', chats }, selection }: GroupHeadingProps) {
  const t = useT();
  const ids = ownChatIds(chats);
  const state = selection.state(ids);
  return (
    <li className="chat-table-heading">
      {ids.length > 0 && (
        <BulkCheckbox
          state={state}
          label={t('bulk.selectGroup', { group: title })}
          onToggle={() => selection.set(ids, state !== 'true')}
        />
      )}
      <h2>{title}</h2>
    </li>
  );
}

/** Only these can be selected. */
export function ownChatIds(chats: readonly TableChat[]): readonly string[] {
  return chats.flatMap(chat => ('device' in chat ? [] : chat.id));
}

function blocksOf(groups: readonly ChatTableGroup[]): readonly (readonly Line[])[] {
  const lines = groups.flatMap<Line>(group =>
    group.title === undefined ? group.chats : [group, ...group.chats],
  );
  return Array.from({ length: Math.ceil(lines.length / BLOCK_LINES) }, (_, block) =>
    lines.slice(block * BLOCK_LINES, (block + 1) * BLOCK_LINES),
  );
}

function positionOf(_: unknown, index: number): number {
  return index;
}

function heightOf(lines: readonly Line[]): number {
  return lines.length * ROW_HEIGHT;
}
