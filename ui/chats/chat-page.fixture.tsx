/** A chat's page in a window whose main process the test plays. */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { ChatRecord, MessageRecord } from '../../src/domain/chats/chat-records.ts';
import { type Answers, startScriptedWindow } from '../../test/support/window/scripted-window.ts';
import { AppProvider } from '../app/app-context.tsx';
import { ChatPage } from './chat-page.tsx';
import '../tokens.css';
import '../base.css';

const root = createRoot(document.getElementById('root') as HTMLElement);

/** Without messages the history is still on its way. */
async function show(chat: ChatRecord, messages: MessageRecord[] | null, answers: Answers) {
  const loading = Promise.withResolvers();
  const host = await startScriptedWindow({
    'settings.load': { language: 'en' },
    'agent.listChats': [chat],
    'agent.messages': messages ?? loading.promise,
    ...answers,
  });
  host.app.store.patch({ activeChatId: chat.id });
  const loaded = host.app.chats.loadMessages(chat.id);
  if (messages) await loaded;
  Object.assign(window, { host, finishLoading: loading.resolve });
  flushSync(() =>
    root.render(
      <AppProvider value={{ app: host.app }}>
        <ChatPage chatId={chat.id} />
      </AppProvider>,
    ),
  );
}

Object.assign(window, { show });
