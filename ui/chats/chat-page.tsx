import { chatById } from '../../src/application/chats/stored-chats.ts';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import { chatTitleText } from '../../src/application/texts/title-texts.ts';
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
  const title = useStore(state => {
    const chat = chatById(state, chatId);
    return chat && chatTitleText(t, chat);
  });
  const loadError = useStore(state => state.messageErrors[chatId]);
  return (
    <DropArea chatId={chatId} className="chat-page" onKeyDown={goToRequest}>
      <h1 className="sr-only">{title}</h1>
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
