/** The queue and the composer of a chat, over a main process that the test plays. */

import { routerModel } from '../../test/support/agent/router-model.ts';
import { chat, question, queued } from '../../test/support/records/chat-records.ts';
import { draw } from '../../test/support/window/draw.ts';
import { startScriptedWindow } from '../../test/support/window/scripted-window.ts';
import { AppProvider, useStore } from '../app/app-context.tsx';
import { DropArea } from './attachments/drop-area.tsx';
import { ChatComposer } from './chat-composer.tsx';
import { QueuedMessagesTray } from './queue/queued-messages-tray.tsx';
import '../tokens.css';
import '../base.css';

const command = (name: string) => ({ id: name, name, description: '', template: `${name} $1` });
const executionTarget = { kind: 'remote', connectionId: 'own', directory: '/srv' } as const;
const taken =
  'send stop compact updateSettings holdQueued editQueued moveQueued clearQueue resumeQueue';

const host = await startScriptedWindow({
  ...Object.fromEntries(taken.split(' ').map(method => [`agent.${method}`, undefined])),
  'agent.removeQueued': 'receipt',
  'agent.undoQueuedRemoval': undefined,
  'files.workFolderPath': '/work/idle',
  'files.find': (root: string, query: string) =>
    ['plan.md', 'site/plan b.md']
      .filter(rel => rel.includes(query))
      .map(rel => ({ path: `${root}/${rel}`, rel })),
  'files.attachPath': (path: string) => [{ id: path, name: path, size: 1, kind: 'file', path }],
  'settings.load': { language: 'en', commands: ['review', 'rewrite', 'sum'].map(command) },
  'catalog.list': [routerModel('blind', { name: 'Maker: Blind', contextLength: 200_000 })],
  'agent.listChats': [
    chat('idle', { settings: { ...chat('').settings, modelId: 'blind' } }),
    chat('busy', { settings: { ...chat('').settings, modelId: 'blind' }, status: 'running' }),
    chat('modelless'),
    chat('ruled', { settings: { ...chat('').settings, executionTarget }, remotePolicy: 'server' }),
  ],
  'agent.queues': { busy: { items: ['one', 'two', 'three'].map(queued), paused: null } },
});
const prompts = ['first', 'second', 'second'].map((text, index) => question(`m${index}`, text));
host.app.store.patch({ activeChatId: 'idle', messages: { idle: prompts } });
host.app.ports.files.attachFiles = async files =>
  files.map(({ name, size, type }) => ({ id: name, name, size, kind: type ? 'image' : 'file' }));

function Screen() {
  const chatId = useStore(state => state.activeChatId) ?? '';
  return (
    <DropArea chatId={chatId || null} style={{ paddingTop: 200 }}>
      <QueuedMessagesTray key={chatId} chatId={chatId} />
      <ChatComposer autoFocus />
    </DropArea>
  );
}

Object.assign(window, {
  host,
  show: (activeChatId: string) => host.app.store.patch({ activeChatId }),
});
draw(
  <AppProvider value={{ app: host.app }}>
    <Screen />
  </AppProvider>,
);
