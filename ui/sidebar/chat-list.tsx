/**
 * The newest chats, forks under their sources. As long as there is no page of all chats, "Show all"
 * lists them here, by day.
 */
import { useCallback, useMemo, useState } from 'react';
import { type ForkRow, forkTree, groupChatsByDay } from '../../src/application/chats/chat-list.ts';
import type { TextKey } from '../../src/application/texts/translator.ts';
import type { ChatRecord } from '../../src/domain/chat-records.ts';
import { useT } from '../app/use-t.ts';
import { WindowedList } from '../kit/windowed-list.tsx';
import { ShowAllButton } from './show-all-button.tsx';
import { SidebarChatEntry } from './sidebar-chat-entry.tsx';
import './chat-list.css';

const RECENT_CHATS_SHOWN = 10;
const ROW_HEIGHT = 32;

type Line = ForkRow | { readonly heading: TextKey };

export function ChatList({ chats }: { readonly chats: readonly ChatRecord[] }) {
  const t = useT();
  const [wantsAll, setWantsAll] = useState(false);
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set());
  const hasMore = chats.length > RECENT_CHATS_SHOWN;
  const widened = wantsAll && hasMore;
  const lines = useMemo(
    () => (widened ? allLines(chats, folded) : recentLines(chats, folded)),
    [chats, folded, widened],
  );
  const toggleForks = useCallback(
    (id: string) =>
      setFolded(old => {
        const next = new Set(old);
        if (!next.delete(id)) next.add(id);
        return next;
      }),
    [],
  );
  const drawLine = useCallback(
    (line: Line) =>
      'heading' in line ? (
        <h3 className="chat-list-heading">{t(line.heading)}</h3>
      ) : (
        <SidebarChatEntry {...line} folded={folded.has(line.chat.id)} onToggleForks={toggleForks} />
      ),
    [t, folded, toggleForks],
  );
  return (
    <div>
      <ul className="sidebar-list">
        <WindowedList
          as="li"
          items={lines}
          itemKey={keyOf}
          renderItem={drawLine}
          estimate={ROW_HEIGHT}
        />
      </ul>
      {hasMore && <ShowAllButton count={chats.length} widened={widened} onChange={setWantsAll} />}
    </div>
  );
}

function recentLines(chats: readonly ChatRecord[], folded: ReadonlySet<string>): readonly Line[] {
  const newest = chats.toSorted((a, b) => b.updatedAt - a.updatedAt);
  return forkTree(newest.slice(0, RECENT_CHATS_SHOWN), folded);
}

function allLines(chats: readonly ChatRecord[], folded: ReadonlySet<string>): readonly Line[] {
  return groupChatsByDay(chats, Date.now()).flatMap(group => [
    { heading: `chats.group.${group.key}` as const },
    ...forkTree(group.chats, folded),
  ]);
}

function keyOf(line: Line): string {
  return 'heading' in line ? line.heading : line.chat.id;
}
