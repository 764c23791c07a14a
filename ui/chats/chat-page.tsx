import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { DropArea } from '../composer/attachments/drop-area.tsx';
import { ChatComposer } from '../composer/chat-composer.tsx';
import { QueuedMessagesTray } from '../composer/queue/queued-messages-tray.tsx';
import { goToRequest } from '../decisions/cards/request-keys.tsx';
import { ChatBody } from './chat-body.tsx';
import { RetryCallout } from './retry-callout.tsx';
import './chat-page.css';

/** One chat: its conversation, and under it the place to go on writing. Keyed by the chat's id. */
export function ChatPage({ chatId }: { readonly chatId: string }) {
  const t = useT();
  const { chats } = useApp();
  const loadError = useStore(state => state.messageErrors[chatId]);
  return (
    <DropArea chatId={chatId} className="chat-page" onKeyDown={goToRequest}>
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
      <ChatBody chatId={chatId} loadFailed={loadError !== undefined} />
      <div className="chat-page-column chat-page-composer">
        <QueuedMessagesTray chatId={chatId} />
        <ChatComposer autoFocus />
      </div>
    </DropArea>
  );
}
