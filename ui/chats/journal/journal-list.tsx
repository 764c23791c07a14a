import { type ReactNode, useCallback } from 'react';
import { isOpenRequest } from '../../../src/domain/agent/interruption.ts';
import { WindowedList } from '../../kit/windowed-list.tsx';
import { markdownText } from '../../markdown/sections.ts';
import type { JournalItem } from './journal-items.ts';
import './journal.css';

interface JournalListProps<Item> {
  readonly items: readonly Item[];
  readonly renderItem: (item: Item) => ReactNode;
}

const STEP_PX = 32;
const PART_PX = 96;

/** Parts one under the other. What waits for the user is drawn however far from the screen it is. */
export function JournalList<Item extends JournalItem>({
  items,
  renderItem,
}: JournalListProps<Item>) {
  const renderRow = useCallback(
    (item: Item) => (
      <div className={isLine(item) ? 'journal-line' : 'journal-block'}>{renderItem(item)}</div>
    ),
    [renderItem],
  );
  return (
    <WindowedList
      items={items}
      itemKey={idOf}
      renderItem={renderRow}
      itemText={copiedText}
      pinned={waitsForUser}
      estimate={estimatedHeight}
    />
  );
}

/** The agent's words as they read. The lines of its steps are controls, and no part of a selection. */
export function copiedText(item: JournalItem): string {
  return item.type === 'text' ? markdownText(item.markdown) : '';
}

function idOf({ id }: JournalItem): string {
  return id;
}

function waitsForUser(item: JournalItem): boolean {
  return item.type !== 'batch' && item.type !== 'attention-note' && isOpenRequest(item);
}

function isLine(item: JournalItem): boolean {
  switch (item.type) {
    case 'batch':
    case 'attention-note':
    case 'tool':
    case 'reasoning':
      return true;
    case 'permission':
    case 'question':
      return !isOpenRequest(item);
    default:
      return false;
  }
}

function estimatedHeight(item: JournalItem): number {
  return isLine(item) ? STEP_PX : PART_PX;
}
