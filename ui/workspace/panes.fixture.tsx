/** One pane beside a chat, in a window whose main process the test plays. */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { type Answers, startScriptedWindow } from '../../test/support/window/scripted-window.ts';
import { AppProvider } from '../app/app-context.tsx';
import { ToastHost } from '../frame/toast-host.tsx';
import BrowserPane from './browser/browser-pane.tsx';
import ChangesPane from './changes/changes-pane.tsx';
import EnvironmentPane from './environment/environment-pane.tsx';
import ResultsPane from './results/results-pane.tsx';
import { TextSearchPane } from './search/text-search-pane.tsx';
import TerminalPane from './terminal/terminal-pane.tsx';
import '../tokens.css';
import '../base.css';

const root = createRoot(document.getElementById('root') as HTMLElement);

function SearchPane({ active }: { readonly active: boolean }) {
  const roots = [
    { path: '/work/site', label: 'site', kind: 'folder' },
    { path: '/notes', label: 'notes', kind: 'folder' },
  ] as const;
  const opened = (path: string, line: number) => Object.assign(window, { opened: [path, line] });
  return (
    <TextSearchPane
      roots={roots}
      version={0}
      active={active}
      onOpen={opened}
      onReplaced={() => {}}
    />
  );
}

const PANES = {
  browser: BrowserPane,
  changes: ChangesPane,
  environment: EnvironmentPane,
  results: ResultsPane,
  search: SearchPane,
  terminal: TerminalPane,
};

/** Without a chat the draft of a new task is on the screen. */
async function show(name: keyof typeof PANES, chat: ChatRecord | null, answers: Answers) {
  const host = await startScriptedWindow({
    'settings.load': { language: 'en' },
    'agent.listChats': chat ? [chat] : [],
    ...answers,
  });
  if (chat) host.app.chats.selectChat(chat.id);
  Object.assign(window, { host });
  const Pane = PANES[name];
  const draw = (active: boolean) =>
    flushSync(() =>
      root.render(
        <AppProvider value={{ app: host.app }}>
          <ToastHost>
            <Pane active={active} />
          </ToastHost>
        </AppProvider>,
      ),
    );
  Object.assign(window, { draw });
  draw(true);
}

Object.assign(window, { show });
