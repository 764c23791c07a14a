import { useCallback, useMemo } from 'react';
import { AttentionNote } from './attention-note.tsx';
import { JournalBatch } from './journal-batch.tsx';
import type { JournalItem } from './journal-items.ts';
import { JournalList } from './journal-list.tsx';
import type { JournalProps } from './render-part.ts';

interface JournalFeedProps extends JournalProps {
  readonly items: readonly JournalItem[];
}

/** The work of the agent in the order in which it was done. */
export function JournalFeed({ items, live, renderPart }: JournalFeedProps) {
  const handedPaths = useMemo(
    () => items.flatMap(item => (item.type === 'file' && item.sent ? [item.path] : [])),
    [items],
  );
  const renderItem = useCallback(
    (item: JournalItem) => {
      if (item.type === 'attention-note') return <AttentionNote part={item.part} />;
      if (item.type !== 'batch') return renderPart(item);
      return <JournalBatch batch={item} {...{ handedPaths, live, renderPart }} />;
    },
    [handedPaths, live, renderPart],
  );
  return <JournalList items={items} renderItem={renderItem} />;
}
