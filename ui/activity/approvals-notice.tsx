/** Tells those who don't see the chat that the agent asks them something, or has answered. */
import { useEffect, useRef, useState } from 'react';
import type { TextKey } from '../../src/application/texts/translator.ts';
import { isOpenRequest } from '../../src/domain/agent/interruption.ts';
import type { AssistantMessage, MessageRecord } from '../../src/domain/chats/chat-records.ts';
import { useT } from '../app/use-t.ts';

interface ApprovalsNoticeProps {
  /** Absent while they are loaded. */
  readonly messages: readonly MessageRecord[] | undefined;
  readonly undone: boolean;
}

interface Announcement {
  readonly id: string;
  readonly text: TextKey;
}

interface SeenAnswer extends Pick<AssistantMessage, 'id' | 'createdAt' | 'status'> {
  /** What was announced of its requests. */
  readonly announced: ReadonlySet<string>;
}

const NOTHING: readonly Announcement[] = [];

export function ApprovalsNotice({ messages, undone }: ApprovalsNoticeProps) {
  const t = useT();
  const seen = useRef<SeenAnswer>(null);
  const [announcements, setAnnouncements] = useState(NOTHING);

  useEffect(() => {
    const answer = messages?.findLast(isAnswer);
    const before = seen.current;
    if (!answer || undone || (before && answer.createdAt < before.createdAt)) return;
    const { id, createdAt, status } = answer;
    const announced = before?.id === id ? before.announced : new Set<string>();
    const asked = status === 'awaiting' ? requestsOf(answer) : NOTHING;
    const news = asked.filter(request => !announced.has(request.id));
    seen.current = {
      id,
      createdAt,
      status,
      announced: new Set([...announced, ...news.map(request => request.id)]),
    };
    if (news.length > 0) return setAnnouncements(news);
    const isNewlyDone = before && (before.id !== id || before.status !== 'done');
    if (status === 'done') {
      if (isNewlyDone) setAnnouncements([{ id, text: 'chat.replyReady' }]);
    } else if (status !== 'awaiting') setAnnouncements(NOTHING);
  }, [messages, undone]);

  return (
    <div className="sr-only" role="status" aria-live="polite">
      {/* Another element is read out, also when it says the same as the one before. */}
      <span key={announcements[0]?.id}>{announcements.map(({ text }) => t(text)).join('. ')}</span>
    </div>
  );
}

function isAnswer(message: MessageRecord): message is AssistantMessage {
  return message.role === 'assistant' && !message.summary;
}

function requestsOf({ parts }: AssistantMessage): readonly Announcement[] {
  return parts.filter(isOpenRequest).map(({ id, type }) => ({
    id,
    text: type === 'permission' ? 'chat.permission.title' : 'chat.question.title',
  }));
}
