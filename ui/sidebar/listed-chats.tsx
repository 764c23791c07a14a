/**
 * The chats that are neither archived nor deleted. While the user works on a row they keep their
 * order: a chat that came above it could push it out of its list, with what was typed into it.
 */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { isListed } from '../../src/domain/chats/chat-rules.ts';
import { useStore } from '../app/app-context.tsx';

type Chats = readonly ChatRecord[];

const ChatsContext = createContext<Chats>([]);
const HoldsContext = createContext<((count: (holds: number) => number) => void) | null>(null);

/** The same list until one of them changes. */
export function useListedChats(): Chats {
  return useContext(ChatsContext);
}

export function useHeldOrder(isHeld: boolean): void {
  const countHolds = useContext(HoldsContext);
  useEffect(() => {
    if (!isHeld || !countHolds) return;
    countHolds(holds => holds + 1);
    return () => countHolds(holds => holds - 1);
  }, [isHeld, countHolds]);
}

export function ListedChats({ children }: { readonly children: ReactNode }) {
  const all = useStore(state => state.chats);
  const [holds, countHolds] = useState(0);
  const [held, setHeld] = useState<Chats | null>(null);
  const chats = useMemo(() => (held ? inOrderOf(held, all) : all).filter(isListed), [held, all]);
  if (holds > 0 && !held) setHeld(chats);
  if (holds === 0 && held) setHeld(null);
  return (
    <HoldsContext value={countHolds}>
      <ChatsContext value={chats}>{children}</ChatsContext>
    </HoldsContext>
  );
}

/** What goes on in them still shows; only their times stand still, and new chats wait. */
function inOrderOf(held: Chats, chats: Chats): Chats {
  const byId = new Map(chats.map(chat => [chat.id, chat]));
  return held.flatMap(({ id, updatedAt }) => {
    const chat = byId.get(id);
    if (!chat) return [];
    return chat.updatedAt === updatedAt ? chat : { ...chat, updatedAt };
  });
}
