import { useStore } from '../../app/app-context.tsx';
import { ProjectHomePage } from './project-home-page.tsx';

/** Another project gets a page of its own: nothing that was selected or opened in the last one stays. */
export default function ProjectPage() {
  const path = useStore(({ ui }) => ui.projectPath ?? '');
  return <ProjectHomePage key={path} path={path} />;
}
