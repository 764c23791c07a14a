/** The whole window over a scripted main process, with two chats. */
import { createRoot } from 'react-dom/client';
import { chat } from '../../test/support/records/chat-records.ts';
import { startScriptedWindow } from '../../test/support/window/scripted-window.ts';
import { AppProvider } from '../app/app-context.tsx';
import '../tokens.css';
import '../base.css';
import { AppRoot } from './app-root.tsx';
import { markScrolling } from './mark-scrolling.ts';

const { app } = await startScriptedWindow({
  'settings.load': { language: 'en' },
  'agent.listChats': [chat('Letters'), chat('Reports')],
});
const opened: string[] = [];
app.shell.openExternal = async url => opened.push(url) > 0;
markScrolling();
Object.assign(window, { app, opened });
createRoot(document.getElementById('root') as HTMLElement).render(
  <AppProvider value={{ app }}>
    <AppRoot />
  </AppProvider>,
);
