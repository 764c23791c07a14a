import { type RefObject, useCallback } from 'react';
import { isOpenRequest } from '../../../src/domain/agent/interruption.ts';
import type { MessageRecord } from '../../../src/domain/chats/chat-records.ts';
import { WindowedList } from '../../kit/windowed-list.tsx';
import { markdownText } from '../../markdown/sections.ts';
import { copiedText } from '../journal/journal-list.tsx';
import { ScopedStateProvider } from '../scoped-state.tsx';
import { AssistantMessageView } from './assistant-message-view.tsx';
import { useFeedCopy } from './use-feed-copy.ts';
import { UserMessageView } from './user-message-view.tsx';
import './message.css';

const FEED_WINDOW_MIN = 80;
const FEED_EAGER_TAIL = 8;
const FEED_BAND_PX = 1200;
const FEED_ROW_ESTIMATE = 200;

interface MessageFeedProps {
  readonly chatId: string;
  readonly messages: readonly MessageRecord[];
  /** The element that scrolls. */
  readonly feedRef: RefObject<HTMLElement | null>;
  /** The message that the user goes to is drawn wherever it is. */
  readonly wanted?: string | null;
}

/** Only a part of it is drawn. */
export function isLongFeed(length: number): boolean {
  return length > FEED_WINDOW_MIN;
}

/** The messages of a chat. Of a long one only those near the screen are drawn. */
export function MessageFeed({ chatId, messages, feedRef, wanted }: MessageFeedProps) {
  const renderMessage = useCallback(
    (message: MessageRecord) => <MessageView chatId={chatId} message={message} />,
    [chatId],
  );
  useFeedCopy(feedRef);
  return (
    <ScopedStateProvider key={chatId} scope={chatId}>
      <WindowedList
        items={messages}
        itemKey={idOf}
        rowId={rowId}
        renderItem={renderMessage}
        itemText={messageText}
        pinned={message => message.id === wanted || waitsForUser(message)}
        threshold={FEED_WINDOW_MIN}
        eagerTail={FEED_EAGER_TAIL}
        band={FEED_BAND_PX}
        estimate={FEED_ROW_ESTIMATE}
        root={feedRef}
      />
    </ScopedStateProvider>
  );
}

function MessageView({
  chatId,
  message,
}: {
  readonly chatId: string;
  readonly message: MessageRecord;
}) {
  return message.role === 'user' ? (
    <UserMessageView chatId={chatId} message={message} />
  ) : (
    <AssistantMessageView chatId={chatId} message={message} />
  );
}

function idOf({ id }: MessageRecord): string {
  return id;
}

function rowId({ id }: MessageRecord): string {
  return `message-shell-${id}`;
}

function waitsForUser(message: MessageRecord): boolean {
  return message.role === 'assistant' && message.parts.some(isOpenRequest);
}

/** What a selection would hold of the message if it were drawn, with everything folded. */
function messageText(message: MessageRecord): string {
  if (message.role === 'user') return message.compaction ? '' : message.text;
  if (message.summary) return '';
  const recap = message.parts.findLast(part => part.type === 'recap');
  const texts = [...message.parts.map(copiedText), markdownText(recap?.recap ?? ''), recap?.ask];
  return texts.filter(Boolean).join('\n\n');
}
