/** The panel beside the task: it shows one of the panes for the task on the screen. */
import type { WorkspaceTab } from '../../src/application/workspace/workspace-tabs.ts';
import { useCapabilities, useStore } from '../app/app-context.tsx';
import { type ActiveTaskPlace, useActiveTaskPlace } from '../app/use-active-task-place.ts';
import { useT } from '../app/use-t.ts';
import { PlaceBadge } from '../frame/place-badge.tsx';
import { PaneEmpty } from '../kit/empty-state.tsx';
import { Icon } from '../kit/icon.tsx';
import { LazyPaneViews } from './lazy-pane-views.tsx';
import { type ShownPane, shownPane } from './panes.ts';
import { WorkspaceAside } from './workspace-aside.tsx';

export default function WorkspacePanel({ shown }: { readonly shown: boolean }) {
  const tab = useStore(({ ui }) => ui.workspaceTab);
  const place = useActiveTaskPlace();
  return (
    <WorkspaceAside shown={shown} title={<PanelTitle tab={tab} place={place} />}>
      <LazyPaneViews
        key={taskKeyOf(place)}
        shown={shown}
        tab={tab}
        body={(pane, active) => <PaneBody pane={pane} active={active} place={place} />}
      />
    </WorkspaceAside>
  );
}

/** Panes are for one task in one place: another one gets new ones. */
function taskKeyOf({ chat, settings, remote }: ActiveTaskPlace): string {
  return [
    chat?.id ?? 'draft',
    settings.projectPath ?? '',
    remote?.connectionId ?? 'local',
    remote?.directory ?? '',
  ].join(':');
}

interface PanelTitleProps {
  readonly tab: WorkspaceTab;
  readonly place: ActiveTaskPlace;
}

function PanelTitle({ tab, place: { target, connections } }: PanelTitleProps) {
  const t = useT();
  const pane = shownPane(tab);
  return (
    <div className="workspace-title">
      {pane && <Icon name={pane.icon} size={18} />}
      {pane && t(pane.label)}
      <PlaceBadge target={target} connections={connections} compact />
    </div>
  );
}

interface PaneBodyProps {
  readonly pane: ShownPane;
  readonly active: boolean;
  readonly place: ActiveTaskPlace;
}

function PaneBody({ pane: { tab, beforeStart, Pane }, active, place }: PaneBodyProps) {
  const t = useT();
  const { localPlace } = useCapabilities();
  const { chat, remote, settings } = place;
  if (!remote && !localPlace) {
    return tab === 'browser' ? (
      <PaneEmpty icon="globe" title={t('web.browserTitle')} hint={t('web.browserHint')} />
    ) : (
      <PaneEmpty icon="globe" title={t('web.noServerShort')} hint={t('web.noServer')} />
    );
  }
  const waitsForStart = remote && !chat && !beforeStart;
  // Until its material is on the server, a task names the folders of this computer.
  const waitsForCopies = remote && tab === 'files' && settings.folders.length > 0;
  if (!waitsForStart && !waitsForCopies) return <Pane active={active} />;
  const title = chat ? 'project.home.preparingInputs' : 'project.home.workspaceStartsWithTask';
  return <PaneEmpty icon="globe" title={t(title)} />;
}
