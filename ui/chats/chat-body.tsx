import { useRef, useState } from 'react';
import { userTurns } from '../../src/application/chats/chat-feed.ts';
import { chatById } from '../../src/application/chats/stored-chats.ts';
import { chatTitleText } from '../../src/application/texts/title-texts.ts';
import type { MessageRecord } from '../../src/domain/chats/chat-records.ts';
import { isBusy } from '../../src/domain/chats/chat-rules.ts';
import { ActivityRail } from '../activity/activity-rail.tsx';
import { ApprovalsNotice } from '../activity/approvals-notice.tsx';
import { useChatActivity } from '../activity/chat-activity.tsx';
import { useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { useDelayedFlag } from '../kit/loading-box.tsx';
import { ChatSkeleton } from './chat-skeleton.tsx';
import { MessageFeed } from './feed/message-feed.tsx';
import { MissingAnswer } from './missing-answer.tsx';
import { NextStep } from './next-step.tsx';
import { TurnGitSummary } from './turn-git-summary.tsx';
import { TurnStatusLine } from './turn-status-line.tsx';
import { UndoneNotice } from './undo/undone-notice.tsx';
import { useFollowFeed } from './use-follow-feed.ts';
import { useGoToMessage } from './use-go-to-message.ts';
import './chat-body.css';

const LOADING_HINT_DELAY = 500;
const NO_MESSAGES: readonly MessageRecord[] = [];

interface ChatBodyProps {
  readonly chatId: string;
  readonly loadFailed: boolean;
  /** There is no room beside the chat. */
  readonly compact: boolean;
}

/** What scrolls in a chat. It alone is drawn again while an answer grows: the composer is not. */
export function ChatBody({ chatId, loadFailed, compact }: ChatBodyProps) {
  const t = useT();
  const chat = useStore(state => chatById(state, chatId));
  const reconfiguring = useStore(state => state.reconfiguring[chatId] !== undefined);
  const retrying = useStore(state => state.network[chatId] !== undefined);
  const { messages, undone } = useChatActivity();
  const shown = useFrozen(messages, reconfiguring);
  const isSlow = useDelayedFlag(messages === undefined && !loadFailed, LOADING_HINT_DELAY);
  const scroller = useRef<HTMLDivElement>(null);
  const follower = useFollowFeed(scroller, shown, chat !== undefined && isBusy(chat.status));
  const last = messages?.at(-1);
  const { wanted, goTo } = useGoToMessage(chatId, shown, follower);
  return (
    <div className="chat-body-frame">
      <ApprovalsNotice messages={shown} undone={undone} />
      {messages && <ActivityRail {...{ chatId, compact, goTo }} feedRef={scroller} />}
      <div
        ref={scroller}
        className="chat-body"
        role="log"
        aria-live="off"
        aria-label={chat ? chatTitleText(t, chat) : ''}
        tabIndex={-1}
      >
        <div className="chat-body-content">
          {isSlow && <ChatSkeleton />}
          {shown && (
            <MessageFeed chatId={chatId} messages={shown} feedRef={scroller} wanted={wanted} />
          )}
          {chat && messages && !undone && !reconfiguring && (
            <MissingAnswer chat={chat} last={messages.at(-1)} />
          )}
          {chat && last?.role === 'assistant' && !undone && !isBusy(chat.status) && (
            <TurnGitSummary
              chat={chat}
              last={last}
              undoId={userTurns(messages ?? []).at(-1)?.id ?? null}
            />
          )}
          {chat && undone && <UndoneNotice chatId={chatId} busy={isBusy(chat.status)} />}
          {chat && <NextStep chat={chat} last={messages?.at(-1)} undone={undone} />}
          {chat?.status === 'running' && (
            <TurnStatusLine messages={messages ?? NO_MESSAGES} retrying={retrying} />
          )}
        </div>
      </div>
    </div>
  );
}

/** While a change of settings restarts the environment, the answer seems to stop and to begin anew. */
function useFrozen<Value>(value: Value | undefined, frozen: boolean): Value | undefined {
  const [held, setHeld] = useState<Value>();
  const next = frozen ? (held ?? value) : undefined;
  if (next !== held) setHeld(next);
  return next ?? value;
}
