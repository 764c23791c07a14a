import { useMemo } from 'react';
import type { MessagePart } from '../../../src/domain/chats/message-parts.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { StepFold } from '../step-fold.tsx';
import { CompletedCategories } from './completed-categories.tsx';
import { JournalFeed } from './journal-feed.tsx';
import { historyWithNotes, type Summary, splitJournalSummary } from './journal-items.ts';
import { JournalList } from './journal-list.tsx';
import type { JournalProps } from './render-part.ts';

interface JournalSummaryProps extends JournalProps {
  readonly parts: readonly MessagePart[];
}

/** The answer first, then what needs the user and what was made; the way there is folded away. */
export function JournalSummary({ parts, live, renderPart }: JournalSummaryProps) {
  const t = useT();
  const summary = useMemo(() => splitJournalSummary(parts), [parts]);
  const { answer, attention, files, categories, history } = summary;
  const count = parts.filter(part => part.type === 'tool').length;
  return (
    <>
      <JournalList items={answer} renderItem={renderPart} />
      <JournalList items={attention} renderItem={renderPart} />
      <JournalList items={files} renderItem={renderPart} />
      {categories.length > 0 && <CompletedCategories {...{ categories, renderPart }} />}
      {history.length > 0 && (
        <StepFold
          stateKey="history.open"
          mark={<Icon name="clock" size={14} />}
          title={t('output.history', { count })}
        >
          <History {...{ summary, live, renderPart }} />
        </StepFold>
      )}
    </>
  );
}

function History({ summary, ...journal }: JournalProps & { readonly summary: Summary }) {
  const items = useMemo(
    () => historyWithNotes(summary.history, new Set(summary.attention.map(({ id }) => id))),
    [summary],
  );
  return <JournalFeed items={items} {...journal} />;
}
