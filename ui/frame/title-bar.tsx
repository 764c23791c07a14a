import { chatTitleText } from '../../src/application/texts/title-texts.ts';
import { useApp, useCapabilities, useStore } from '../app/app-context.tsx';
import { useActiveTaskPlace } from '../app/use-active-task-place.ts';
import { useT } from '../app/use-t.ts';
import { classNames } from '../kit/class-names.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { CaptionButtons } from './caption-buttons.tsx';
import { PlaceBadge } from './place-badge.tsx';
import './title-bar.css';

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
      {main && <TaskTitle />}
      {windowControls && !isMac && <CaptionButtons dark={dark} />}
    </header>
  );
}

function Navigation() {
  const app = useApp();
  const t = useT();
  const { back, forward } = useStore(({ ui }) => ui.navigation);
  const collapsed = useStore(({ settings }) => settings.sidebarCollapsed);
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
        onClick={() => app.settings.patchSettings({ sidebarCollapsed: !collapsed })}
      />
    </div>
  );
}

/** Hidden from screen readers: the page has its own heading. */
function TaskTitle() {
  const t = useT();
  const { chat, target, connections } = useActiveTaskPlace();
  const title = chat && chatTitleText(t, chat);
  return (
    <div className="titlebar-center" aria-hidden="true">
      {title && (
        <span className="titlebar-title" title={title}>
          {title}
        </span>
      )}
      <PlaceBadge target={target} connections={connections} fullName />
    </div>
  );
}
