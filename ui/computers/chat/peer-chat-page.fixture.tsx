/** The chat "c1" of the computer "desk", in a window whose main process the test plays. */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import '../../tokens.css';
import '../../base.css';
import { activeState, device, peerView } from '../../../src/application/computers/peers.fixture.ts';
import type { MessageRecord } from '../../../src/domain/chats/chat-records.ts';
import type { PeerChat as ListedChat, PeerView } from '../../../src/domain/computers/peer-views.ts';
import type {
  RemoteControlEvent,
  RemoteDevice,
} from '../../../src/domain/computers/remote-control.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../src/domain/tasks/task-settings.ts';
import { type Answers, startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { AppProvider, useStore } from '../../app/app-context.tsx';
import { ToastHost } from '../../frame/toast-host.tsx';
import ProjectPage from '../../projects/home/project-page.tsx';
import PeerPage from './peer-page.tsx';

const LISTED: ListedChat = {
  id: 'c1',
  title: 'Quarterly report',
  status: 'idle',
  updatedAt: 1,
  project: null,
  waiting: 0,
};

export interface ShownPeerChat {
  readonly messages: readonly MessageRecord[];
  readonly device?: Partial<RemoteDevice>;
  readonly view?: Partial<PeerView>;
  readonly chat?: Partial<ListedChat>;
  readonly answers?: Answers;
  readonly settings?: Readonly<Record<string, unknown>>;
}

const root = createRoot(document.getElementById('root') as HTMLElement);

async function show(shown: ShownPeerChat) {
  const desk = device('desk', { name: 'Work desk', ...shown.device });
  const view = peerView('desk', { chats: [{ ...LISTED, ...shown.chat }], ...shown.view });
  const feed = { deviceId: 'desk', chatId: 'c1', messages: shown.messages, truncated: false };
  const outcome = { requestId: 'r', deviceId: 'desk', chatId: 'c1', method: 'any', state: 'done' };
  const host = await startScriptedWindow({
    'settings.load': { language: 'en', ...shown.settings },
    'remoteControl.state': activeState(desk),
    'remoteControl.outcomes': [],
    'remoteControl.open': () => {
      tell({ type: 'view', view });
      tell({ type: 'feed', feed });
      return view;
    },
    'remoteControl.sessionInfo': {
      settings: { ...DEFAULT_TASK_SETTINGS, folders: [{ path: '/home/ada/Reports', mode: 'rw' }] },
      models: [],
      connectors: [],
      skills: [{ name: 'letters', description: 'Writes letters', enabled: true }],
      agents: [],
      platform: 'linux',
      sandbox: { kind: 'idle' },
      permissions: { screenRecording: 'not-applicable', accessibility: 'not-applicable' },
    },
    'remoteControl.send': outcome,
    'remoteControl.answerQuestion': outcome,
    'remoteControl.answerPermission': outcome,
    ...shown.answers,
  });
  function tell(event: RemoteControlEvent): void {
    host.events.emit({ port: 'remoteControl', event });
  }
  const { app } = host;
  Object.assign(window, { host, tell });
  // Where the messages of a computer are read before its state is known, it isn't there yet.
  while (app.store.get().peers.state.status !== 'active') await new Promise(requestAnimationFrame);
  app.peers.openChat('desk', 'c1');
  flushSync(() =>
    root.render(
      <AppProvider value={{ app }}>
        <ToastHost>
          <Shown />
        </ToastHost>
      </AppProvider>,
    ),
  );
}

function Shown() {
  const view = useStore(({ ui }) => ui.view);
  const theme = useStore(({ settings }) => settings.theme);
  document.documentElement.dataset.theme = theme === 'dark' ? 'dark' : 'light';
  return (
    <div style={{ display: 'flex', height: '100vh', background: 'var(--surface)' }}>
      {view === 'peer' && <PeerPage />}
      {view === 'project' && <ProjectPage />}
    </div>
  );
}

Object.assign(window, { show });
