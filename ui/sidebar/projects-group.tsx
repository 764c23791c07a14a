import { useState } from 'react';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { useProjects } from '../projects/use-projects.ts';
import { useListedChats } from './listed-chats.tsx';
import { ShowAllButton } from './show-all-button.tsx';
import { SidebarGroup } from './sidebar-group.tsx';
import { SidebarProject } from './sidebar-project.tsx';

const PROJECTS_SHOWN = 5;

export function ProjectsGroup() {
  const t = useT();
  const app = useApp();
  const projects = useProjects(useListedChats());
  const [widened, setWidened] = useState(false);
  const shown = widened ? projects : projects.slice(0, PROJECTS_SHOWN);
  return (
    <SidebarGroup
      title={t('nav.projects')}
      flag="projectsCollapsed"
      action={
        <IconButton
          icon="plus"
          size="xs"
          label={t('nav.newProject')}
          onClick={() => app.patchUi({ projectEditorOpen: true })}
        />
      }
    >
      {projects.length === 0 && <p className="sidebar-note">{t('nav.projectsEmpty')}</p>}
      <ul className="sidebar-list">
        {shown.map(project => (
          <SidebarProject key={project.path} project={project} />
        ))}
      </ul>
      {projects.length > PROJECTS_SHOWN && (
        <ShowAllButton count={projects.length} widened={widened} onChange={setWidened} />
      )}
    </SidebarGroup>
  );
}
