/** The newest chats, forks under their sources, and the way to all others. */
import { useCallback, useMemo, useState } from 'react';
import { forkTree } from '../../src/application/chats/chat-list.ts';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import { SidebarChatEntry } from './sidebar-chat-entry.tsx';
import './show-all-button.css';

const RECENT_CHATS_SHOWN = 10;

export function ChatList({ chats }: { readonly chats: readonly ChatRecord[] }) {
  const t = useT();
  const app = useApp();
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set());
  const rows = useMemo(() => {
    const newest = chats.toSorted((a, b) => b.updatedAt - a.updatedAt);
    return forkTree(newest.slice(0, RECENT_CHATS_SHOWN), folded);
  }, [chats, folded]);
  const toggleForks = useCallback(
    (id: string) =>
      setFolded(old => {
        const next = new Set(old);
        if (!next.delete(id)) next.add(id);
        return next;
      }),
    [],
  );
  return (
    <>
      <ul className="sidebar-list">
        {rows.map(row => (
          <li key={row.chat.id}>
            <SidebarChatEntry
              {...row}
              folded={folded.has(row.chat.id)}
              onToggleForks={toggleForks}
            />
          </li>
        ))}
      </ul>
      {chats.length > RECENT_CHATS_SHOWN && (
        <button type="button" className="sidebar-show-all" onClick={() => app.showView('chats')}>
          {`${t('nav.showAll')} (${chats.length})`}
          <Icon name="arrowRight" size={12} />
        </button>
      )}
    </>
  );
}
