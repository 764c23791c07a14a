import { useMemo } from 'react';
import type { WindowSettings } from '../../../src/application/app/default-settings.ts';
import type { MessagePart } from '../../../src/domain/chats/message-parts.ts';
import { JournalFeed } from './journal-feed.tsx';
import { batchJournal } from './journal-items.ts';
import { JournalSummary } from './journal-summary.tsx';
import type { JournalProps } from './render-part.ts';

interface OutputProps extends JournalProps {
  readonly parts: readonly MessagePart[];
}

/** The parts of one answer: step by step, or as a summary. */
export function AgentOutput({
  mode,
  ...output
}: OutputProps & { readonly mode: WindowSettings['stepDetails'] }) {
  return mode === 'summary' ? <JournalSummary {...output} /> : <Journal {...output} />;
}

function Journal({ parts, ...journal }: OutputProps) {
  const items = useMemo(() => batchJournal(parts), [parts]);
  return <JournalFeed items={items} {...journal} />;
}
