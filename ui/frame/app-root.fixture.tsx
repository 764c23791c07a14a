/** The whole window over a scripted main process, with two chats. */

import { chat } from '../../test/support/records/chat-records.ts';
import { draw } from '../../test/support/window/draw.ts';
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
draw(
  <AppProvider value={{ app }}>
    <AppRoot />
  </AppProvider>,
);
