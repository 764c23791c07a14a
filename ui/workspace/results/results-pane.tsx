/** Every file that the agent has made or changed in the chat on the screen. */
import { useMemo } from 'react';
import { changedFilesOf } from '../../../src/application/chats/chat-feed.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useActiveTaskPlace } from '../../app/use-active-task-place.ts';
import { useT } from '../../app/use-t.ts';
import { ResultFileCard } from '../../chats/parts/result-file-card.tsx';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { useChatMessages } from '../../chats/use-chat-messages.ts';
import { PlaceBadge } from '../../frame/place-badge.tsx';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import './results-pane.css';

export default function ResultsPane() {
  const t = useT();
  const { chats } = useApp();
  const { chat, target, connections } = useActiveTaskPlace();
  const chatId = chat?.id ?? null;
  const { messages } = useChatMessages(chatId);
  const error = useStore(state => (chatId === null ? undefined : state.messageErrors[chatId]));
  const files = useMemo(() => changedFilesOf(messages ?? []), [messages]);

  if (chatId !== null && error !== undefined) {
    return (
      <PaneEmpty icon="layers" title={t('workspace.resultsLoadFailed')}>
        <RetryCallout retry={() => void chats.loadMessages(chatId, { again: true })}>
          {errorMessageText(t, error)}
        </RetryCallout>
      </PaneEmpty>
    );
  }
  if (chatId !== null && !messages) {
    return <LoadingBox className="pane-empty" label={t('workspace.resultsLoading')} />;
  }
  const place = <PlaceBadge target={target} connections={connections} />;
  if (files.length === 0) {
    return (
      <PaneEmpty icon="file" title={t('workspace.noResults')} hint={t('workspace.noResultsHint')}>
        {place}
      </PaneEmpty>
    );
  }
  return (
    <div className="results-pane">
      {place}
      {files.map(part => (
        <ResultFileCard key={part.path} part={part} />
      ))}
    </div>
  );
}
