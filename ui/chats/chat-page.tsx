import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { chatById } from '../../src/application/chats/stored-chats.ts';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import { chatTitleText } from '../../src/application/texts/title-texts.ts';
import { ActivityPanel } from '../activity/activity-panel.tsx';
import { ChatActivityProvider } from '../activity/chat-activity.tsx';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { DropArea } from '../composer/attachments/drop-area.tsx';
import { ChatComposer } from '../composer/chat-composer.tsx';
import { QueuedMessagesTray } from '../composer/queue/queued-messages-tray.tsx';
import { goToRequest } from '../decisions/cards/request-keys.tsx';
import { LanguageServerInstallBanner } from '../language-tools/language-server-install-banner.tsx';
import { ChatBody } from './chat-body.tsx';
import { RetryCallout } from './retry-callout.tsx';
import { UndoDialog } from './undo/undo-dialog.tsx';
import './chat-page.css';

const COMPACT_WIDTH = 760;

interface ChatPageProps {
  readonly chatId: string;
  /** Over the conversation. */
  readonly notices?: ReactNode;
  /** Over the composer. */
  readonly composerNotice?: ReactNode;
  /** In place of the composer, when it is given. */
  readonly composer?: ReactNode;
}

/** One chat: its conversation, and under it the place to go on writing. Keyed by the chat's id. */
export function ChatPage({ chatId, notices, composerNotice, composer }: ChatPageProps) {
  const t = useT();
  const { chats } = useApp();
  const title = useStore(state => {
    const chat = chatById(state, chatId);
    return chat && chatTitleText(t, chat);
  });
  const loadError = useStore(state => state.messageErrors[chatId]);
  const page = useRef<HTMLDivElement>(null);
  const compact = useCompact(page);
  return (
    <ChatActivityProvider chatId={chatId}>
      <DropArea ref={page} chatId={chatId} className="chat-page" onKeyDown={goToRequest}>
        <div className="chat-page-main">
          <h1 className="sr-only">{title}</h1>
          {notices && <div className="chat-page-column chat-page-notice">{notices}</div>}
          {loadError !== undefined && (
            <div className="chat-page-column chat-page-notice">
              <RetryCallout
                title={t('chat.loadFailed')}
                icon="refresh"
                retry={() => void chats.loadMessages(chatId)}
              >
                {errorMessageText(t, loadError)}
              </RetryCallout>
            </div>
          )}
          <ChatBody chatId={chatId} loadFailed={loadError !== undefined} compact={compact} />
          <div className="chat-page-column chat-page-composer">
            <LanguageServerInstallBanner chatId={chatId} />
            <QueuedMessagesTray chatId={chatId} />
            {composerNotice}
            {composer || <ChatComposer autoFocus />}
          </div>
        </div>
        {!compact && <ActivityPanel chatId={chatId} />}
      </DropArea>
      <UndoDialog />
    </ChatActivityProvider>
  );
}

/** Whether the page is too narrow for a panel beside the chat. */
function useCompact(page: RefObject<HTMLElement | null>): boolean {
  const [compact, setCompact] = useState(false);
  useLayoutEffect(() => {
    const element = page.current;
    if (!element) return;
    const measure = () => {
      const width = element.clientWidth;
      // A page that isn't laid out says nothing of its room.
      if (width > 0) setCompact(width <= COMPACT_WIDTH);
    };
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [page]);
  return compact;
}
