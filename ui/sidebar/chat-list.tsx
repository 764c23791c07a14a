/**
 * The newest chats, forks under their sources. As long as there is no page of all chats, "Show all"
 * lists them here, by day.
 */
import { useCallback, useMemo, useState } from 'react';
import { type ForkRow, forkTree, groupChatsByDay } from '../../src/application/chats/chat-list.ts';
import type { TextKey } from '../../src/application/texts/translator.ts';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { useT } from '../app/use-t.ts';
import { WindowedList } from '../kit/windowed-list.tsx';
import { ShowAllButton } from './show-all-button.tsx';
import { SidebarChatEntry } from './sidebar-chat-entry.tsx';
import './chat-list.css';

const RECENT_CHATS_SHOWN = 10;
const ROW_HEIGHT = 32;
/** Lines come and go in blocks: a chat that moves to the top shifts thousands, but few blocks are drawn. */
const BLOCK_LINES = 25;

type Line = ForkRow | { readonly heading: TextKey };

export function ChatList({ chats }: { readonly chats: readonly ChatRecord[] }) {
  const t = useT();
  const [wantsAll, setWantsAll] = useState(false);
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set());
  const hasMore = chats.length > RECENT_CHATS_SHOWN;
  const widened = wantsAll && hasMore;
  const blocks = useMemo(
    () => blocksOf(widened ? allLines(chats, folded) : recentLines(chats, folded)),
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
  const drawBlock = useCallback(
    (lines: readonly Line[]) => (
      <ul className="sidebar-list">
        {lines.map(line =>
          'heading' in line ? (
            <li key={line.heading}>
              <h3 className="chat-list-heading">{t(line.heading)}</h3>
            </li>
          ) : (
            <li key={line.chat.id}>
              <SidebarChatEntry
                {...line}
                folded={folded.has(line.chat.id)}
                onToggleForks={toggleForks}
              />
            </li>
          ),
        )}
      </ul>
    ),
    [t, folded, toggleForks],
  );
  return (
    <div>
      <WindowedList
        items={blocks}
        itemKey={positionOf}
        renderItem={drawBlock}
        estimate={heightOf}
        threshold={2}
      />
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

function blocksOf(lines: readonly Line[]): readonly (readonly Line[])[] {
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
