import { visibleSandbox } from '../../../src/application/sandbox/visible-sandbox.ts';
import { networkLabel } from '../../../src/application/tasks/setting-labels.ts';
import { useStore } from '../../app/app-context.tsx';
import type { ActiveTaskPlace } from '../../app/use-active-task-place.ts';
import { useT } from '../../app/use-t.ts';
import { PlaceBadge } from '../../frame/place-badge.tsx';
import { ProgressBar } from '../../kit/progress-bar.tsx';
import { RecreateSandboxButton } from '../../sandbox/recreate-sandbox-button.tsx';
import { SandboxStatus } from '../../sandbox/sandbox-status.tsx';
import { EnvironmentPart, Facts, Note } from './environment-part.tsx';
import { MachineResources } from './machine-resources.tsx';

export function LocalEnvironment({ place }: { readonly place: ActiveTaskPlace }) {
  const t = useT();
  const sandbox = visibleSandbox(useStore(state => state.sandbox));
  const { isolation, network } = place.settings;
  return (
    <div className="environment-pane">
      <PlaceBadge showLocal connections={place.connections} />
      <EnvironmentPart title={t('env.sandbox')}>
        <SandboxStatus />
        {sandbox.kind === 'preparing' && (
          <ProgressBar value={sandbox.progress} label={t('sandbox.preparing')} />
        )}
        <Facts facts={[[t('env.isolation'), t(`isolation.${isolation}`)]]} />
      </EnvironmentPart>
      <EnvironmentPart title={t('env.network')}>
        <Facts facts={[[t('composer.network'), networkLabel(t, network, false)]]} />
        {network.mode === 'allowlist' && network.allowlist.length > 0 && (
          <ul className="environment-domains">
            {network.allowlist.map(domain => (
              <li key={domain}>{domain}</li>
            ))}
          </ul>
        )}
        <Note>{t('network.always')}</Note>
      </EnvironmentPart>
      <EnvironmentPart title={t('env.resources')}>
        {isolation === 'vm' ? (
          <MachineResources sandbox={sandbox} />
        ) : (
          <Note>{t('env.resourcesHost')}</Note>
        )}
      </EnvironmentPart>
      <RecreateSandboxButton size="sm" label={t('env.recreate')} />
    </div>
  );
}
