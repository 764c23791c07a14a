import { networkLabel } from '../../../src/application/tasks/setting-labels.ts';
import { projectForSettings } from '../../../src/domain/projects/projects.ts';
import type { RemoteConnectionInfo } from '../../../src/domain/servers/remote-connections.ts';
import { useStore } from '../../app/app-context.tsx';
import type { ActiveTaskPlace } from '../../app/use-active-task-place.ts';
import { useT } from '../../app/use-t.ts';
import { PlaceBadge } from '../../frame/place-badge.tsx';
import { DownloadProjectButton } from '../../projects/download-project-button.tsx';
import { EnvironmentPart, Facts, Note } from './environment-part.tsx';

const ISOLATION_TEXTS = {
  firecracker: 'env.firecrackerName',
  bubblewrap: 'env.bubblewrapName',
  unverified: 'project.home.sharedUid',
} as const;

export function ServerEnvironment({ place }: { readonly place: ActiveTaskPlace }) {
  const t = useT();
  const { chat, settings, target, connection, connections } = place;
  const isOnline = connection?.status === 'connected';
  const project = useStore(state => projectForSettings(settings, state.settings.projects));
  return (
    <div className="environment-pane">
      <EnvironmentPart title={t('project.home.executionPlace')}>
        <PlaceBadge target={target} connections={connections} />
        <Facts
          facts={[
            [t('project.home.project'), project?.name || t('project.home.serverProject')],
            [t('env.isolation'), t(isolationText(connection))],
          ]}
        />
        <Note>{t('project.home.remoteResources')}</Note>
        {!isOnline && <Note>{t('project.home.offlineHint')}</Note>}
        {chat && <DownloadProjectButton chatId={chat.id} online={isOnline} />}
      </EnvironmentPart>
      <EnvironmentPart title={t('env.network')}>
        <Facts facts={[[t('composer.network'), networkLabel(t, settings.network, false)]]} />
        <Note>{t('project.home.remoteNetwork')}</Note>
      </EnvironmentPart>
    </div>
  );
}

function isolationText(connection: RemoteConnectionInfo | undefined) {
  return ISOLATION_TEXTS[connection?.isolation ?? 'unverified'];
}
