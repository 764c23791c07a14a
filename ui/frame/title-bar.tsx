import type { ReactNode } from 'react';
import { folderName } from '../../src/application/projects/derive-projects.ts';
import { chatTitleText } from '../../src/application/texts/title-texts.ts';
import { parsePeerProjectPath } from '../../src/domain/computers/peers.ts';
import { projectKey } from '../../src/domain/projects/projects.ts';
import type { RemoteConnectionInfo } from '../../src/domain/servers/remote-connections.ts';
import {
  useApp,
  useCapabilities,
  useHomeApp,
  useHomeStore,
  useStore,
} from '../app/app-context.tsx';
import { useActiveTaskPlace } from '../app/use-active-task-place.ts';
import { useT } from '../app/use-t.ts';
import { classNames } from '../kit/class-names.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { WorkspaceToggles } from '../workspace/workspace-toggles.tsx';
import { CaptionButtons } from './caption-buttons.tsx';
import { PlaceBadge } from './place-badge.tsx';
import './title-bar.css';

const NO_SERVERS: readonly RemoteConnectionInfo[] = [];

interface TitleBarProps {
  /** Over the tasks of a user who is signed in. */
  readonly main: boolean;
  readonly dark?: boolean;
}

/** The top strip of the window. Where the system draws no frame, it also holds its buttons. */
export function TitleBar({ main, dark = false }: TitleBarProps) {
  const { windowControls, clientPlatform } = useCapabilities();
  const isMac = clientPlatform === 'darwin';
  return (
    <header
      className={classNames(
        'titlebar',
        windowControls && isMac && 'titlebar-mac',
        dark && 'theme-dark',
      )}
    >
      {main && <Navigation />}
      {main && <ShownTitle />}
      {main && <WorkspaceToggles />}
      {windowControls && !isMac && <CaptionButtons dark={dark} />}
    </header>
  );
}

function Navigation() {
  const app = useApp();
  const home = useHomeApp();
  const t = useT();
  const { back, forward } = useStore(({ ui }) => ui.navigation);
  const collapsed = useHomeStore(({ settings }) => settings.sidebarCollapsed);
  return (
    <div className="titlebar-nav">
      <IconButton
        icon="arrowLeft"
        size="sm"
        label={t('nav.back')}
        title={`${t('nav.back')} (${t('shortcuts.back')})`}
        disabled={!back}
        onClick={() => app.navigation.goBack()}
      />
      <IconButton
        icon="arrowRight"
        size="sm"
        label={t('nav.forward')}
        title={`${t('nav.forward')} (${t('shortcuts.forward')})`}
        disabled={!forward}
        onClick={() => app.navigation.goForward()}
      />
      <IconButton
        icon="sidebar"
        size="sm"
        label={t(collapsed ? 'chats.expand' : 'chats.collapse')}
        aria-pressed={!collapsed}
        onClick={() => home.settings.patchSettings({ sidebarCollapsed: !collapsed })}
      />
    </div>
  );
}

/** Of the task or the project that is shown. Hidden from screen readers: the page has its own heading. */
function ShownTitle() {
  const view = useStore(({ ui }) => ui.view);
  if (view === 'task') return <TaskTitle />;
  if (view === 'peer') return <PeerTitle />;
  return view === 'project' && <ProjectTitle />;
}

/** Of a chat on another computer, which may not have told it yet. */
function PeerTitle() {
  const t = useT();
  const peers = useStore(state => state.peers);
  const { deviceId = '', chatId } = peers.active ?? {};
  const device = peers.state.devices.find(({ id }) => id === deviceId);
  const chat = peers.views[deviceId]?.chats.find(({ id }) => id === chatId);
  return (
    <Title text={chat ? chatTitleText(t, chat) : '…'}>
      {device && <PlaceBadge computer={device} connections={NO_SERVERS} />}
    </Title>
  );
}

function TaskTitle() {
  const t = useT();
  const { chat, target, connections } = useActiveTaskPlace();
  return (
    <Title text={chat && chatTitleText(t, chat)}>
      <PlaceBadge target={target} connections={connections} fullName />
    </Title>
  );
}

function ProjectTitle() {
  const path = useStore(({ ui }) => ui.projectPath ?? '');
  const peer = parsePeerProjectPath(path);
  const computer = useStore(({ peers }) =>
    peers.state.devices.find(({ id }) => id === peer?.deviceId),
  );
  const connections = useStore(state => state.remoteConnections);
  const project = useStore(({ settings }) =>
    settings.projects.find(own => projectKey(own) === path),
  );
  return (
    <Title text={project?.name || peer?.name || folderName(path)}>
      <PlaceBadge home={project?.remote} computer={computer} connections={connections} fullName />
    </Title>
  );
}

interface TitleProps {
  readonly text: string | null;
  readonly children: ReactNode;
}

function Title({ text, children }: TitleProps) {
  return (
    <div className="titlebar-center" aria-hidden="true">
      {text && (
        <span className="titlebar-title" title={text}>
          {text}
        </span>
      )}
      {children}
    </div>
  );
}
