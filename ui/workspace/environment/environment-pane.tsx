/** Where the task on the screen runs, and what it may do there. */

import { useCapabilities } from '../../app/app-context.tsx';
import { useActiveTaskPlace } from '../../app/use-active-task-place.ts';
import { useT } from '../../app/use-t.ts';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { LocalEnvironment } from './local-environment.tsx';
import { ServerEnvironment } from './server-environment.tsx';
import './environment-pane.css';

export default function EnvironmentPane() {
  const t = useT();
  const { localPlace } = useCapabilities();
  const place = useActiveTaskPlace();
  if (place.remote) return <ServerEnvironment place={place} />;
  if (localPlace) return <LocalEnvironment place={place} />;
  return <PaneEmpty icon="globe" title={t('web.noServerShort')} hint={t('web.noServer')} />;
}
