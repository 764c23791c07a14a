import { parsePeerProjectPath } from '../../../src/domain/computers/peers.ts';
import { useStore } from '../../app/app-context.tsx';
import { PeerProjectPage } from '../../computers/project/peer-project-page.tsx';
import { ProjectHomePage } from './project-home-page.tsx';

/** Another project gets a page of its own: nothing that was selected or opened in the last one stays. */
export default function ProjectPage() {
  const path = useStore(({ ui }) => ui.projectPath ?? '');
  const peer = parsePeerProjectPath(path);
  return peer ? (
    <PeerProjectPage key={path} {...peer} />
  ) : (
    <ProjectHomePage key={path} path={path} />
  );
}
