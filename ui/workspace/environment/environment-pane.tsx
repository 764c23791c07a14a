/** Where the task on the screen runs, and what it may do there. */

import { useActiveTaskPlace } from '../../app/use-active-task-place.ts';
import { LocalEnvironment } from './local-environment.tsx';
import { ServerEnvironment } from './server-environment.tsx';
import './environment-pane.css';

export default function EnvironmentPane() {
  const place = useActiveTaskPlace();
  return place.remote ? <ServerEnvironment place={place} /> : <LocalEnvironment place={place} />;
}
