import { type ReactNode, useRef, useState } from 'react';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { classNames } from '../kit/class-names.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { useResizeHandle } from '../kit/resize-handle.ts';
import { clampWorkspaceWidth } from './workspace-width.ts';
import './workspace-aside.css';

interface WorkspaceAsideProps {
  readonly shown: boolean;
  readonly title: ReactNode;
  readonly children: ReactNode;
}

/** The panel beside the task: as wide as the user has dragged it, or in place of the task. */
export function WorkspaceAside({ shown, title, children }: WorkspaceAsideProps) {
  const t = useT();
  const app = useApp();
  const panel = useRef<HTMLElement>(null);
  const expanded = useStore(({ ui }) => ui.workspaceExpanded);
  const stored = useStore(({ settings }) => settings.workspaceWidth);
  const [dragged, setDragged] = useState({ stored, width: stored });
  if (dragged.stored !== stored) setDragged({ stored, width: stored });
  const { laidOutWidth, ...handlers } = useResizeHandle({
    width: dragged.width,
    panel,
    direction: -1,
    disabled: expanded || !shown,
    clamp: width => (panel.current ? clampWorkspaceWidth(panel.current, width) : width),
    onChange: width => setDragged({ stored, width }),
    onCommit(workspaceWidth) {
      if (workspaceWidth !== stored) app.settings.patchSettings({ workspaceWidth });
    },
  });
  return (
    <aside
      ref={panel}
      className={classNames('workspace', expanded && 'is-expanded')}
      aria-label={t('workspace.title')}
      hidden={!shown}
      style={expanded ? undefined : { width: dragged.width }}
    >
      {!expanded && (
        // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved
        <div
          role="separator"
          className="resize-handle is-left"
          tabIndex={0}
          aria-label={t('workspace.resize')}
          aria-orientation="vertical"
          aria-valuenow={laidOutWidth}
          {...handlers}
        />
      )}
      <header className="workspace-head">
        {title}
        <IconButton
          size="sm"
          icon={expanded ? 'collapse' : 'expand'}
          label={t(expanded ? 'workspace.collapse' : 'workspace.expand')}
          onClick={() => app.patchUi({ workspaceExpanded: !expanded })}
        />
        <IconButton
          size="sm"
          icon="x"
          label={t('common.close')}
          onClick={() => app.workspace.closeWorkspace()}
        />
      </header>
      {children}
    </aside>
  );
}
