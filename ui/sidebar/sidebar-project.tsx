import type { ProjectEntry } from '../../src/application/projects/derive-projects.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { PlaceBadge } from '../frame/place-badge.tsx';
import { FadeText } from '../kit/fade-text.tsx';
import { Icon } from '../kit/icon.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { useRowMenus } from './row-menus.tsx';
import { SidebarRow } from './sidebar-row.tsx';

export function SidebarProject({ project }: { readonly project: ProjectEntry }) {
  const t = useT();
  const { projects } = useApp();
  const { openProjectMenu } = useRowMenus();
  const { path: key, name } = project;
  const connections = useStore(state => state.remoteConnections);
  const active = useStore(({ ui }) => ui.view === 'project' && ui.projectPath === key);
  return (
    <li>
      <SidebarRow
        title={project.named ? name : key}
        active={active}
        onClick={() => projects.openProject(key)}
        onContextMenu={event => openProjectMenu(project, event, true)}
        actions={
          <IconButton
            icon="more"
            size="xs"
            label={t('project.menu')}
            aria-haspopup="menu"
            onClick={event => openProjectMenu(project, event, false)}
          />
        }
      >
        <Icon name={project.remote ? 'globe' : 'folder'} />
        <FadeText text={name} deferMeasurement>
          {name}
        </FadeText>
        <PlaceBadge compact home={project.remote} connections={connections} />
      </SidebarRow>
    </li>
  );
}
