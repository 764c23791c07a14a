/** How far new tasks are kept from this computer and the internet, and the agent's environment. */

import { DOMAIN_ALLOWLIST_MAX } from '../../../src/domain/settings/settings-document.ts';
import { isolationAvailableOn } from '../../../src/domain/tasks/task-defaults.ts';
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Callout } from '../../kit/callout.tsx';
import { RecreateSandboxButton } from '../../sandbox/recreate-sandbox-button.tsx';
import { SandboxStatus } from '../../sandbox/sandbox-status.tsx';
import { DomainAllowlist } from '../../tasks/domain-allowlist.tsx';
import { IsolationOptions } from '../../tasks/isolation-options.tsx';
import { NetworkModeOptions } from '../../tasks/network-mode-options.tsx';
import { useMissingLevels } from '../../tasks/use-missing-levels.ts';
import { SettingRow } from '../parts/setting-row.tsx';
import { SettingsGroup } from '../parts/settings-group.tsx';
import { HarnessCard } from './harness-card.tsx';

export function IsolationSection() {
  const t = useT();
  const { settings } = useApp();
  const { executionPlatform } = useCapabilities();
  const missing = useMissingLevels(true);
  const { isolation } = useStore(state => state.settings.defaultTask);
  return (
    <>
      <SettingsGroup
        title={t('settings.isolation.groupIsolation')}
        hint={t('settings.isolation.defaultsHint')}
      >
        <IsolationOptions
          label={t('settings.isolation.default')}
          value={isolation}
          platform={executionPlatform}
          missing={missing}
          onChoose={level => void settings.setDefaultIsolation(level)}
        />
        {!isolationAvailableOn(isolation, executionPlatform) && (
          <Callout tone="warn">{t('composer.blocked.level')}</Callout>
        )}
      </SettingsGroup>
      <DefaultNetwork />
      {isolationAvailableOn('vm', executionPlatform) && <SandboxResources />}
      <SettingsGroup title={t('settings.isolation.groupMaintenance')}>
        <SandboxStatus titled />
        <SettingRow
          label={t('settings.isolation.recreate')}
          hint={t('settings.isolation.recreateHint')}
        >
          <RecreateSandboxButton label={t('settings.isolation.recreateShort')} />
        </SettingRow>
        <SettingRow label={t('settings.harness.title')} hint={t('settings.harness.hint')}>
          <HarnessCard />
        </SettingRow>
      </SettingsGroup>
    </>
  );
}

function DefaultNetwork() {
  const t = useT();
  const { settings } = useApp();
  const defaultTask = useStore(state => state.settings.defaultTask);
  const domains = useStore(state => state.settings.domainAllowlist);
  const { network } = defaultTask;
  const list = (domainAllowlist: readonly string[]) => settings.patchSettings({ domainAllowlist });
  return (
    <SettingsGroup title={t('settings.isolation.groupNetwork')} hint={t('network.always')}>
      <NetworkModeOptions
        label={t('settings.isolation.network')}
        mode={network.mode}
        onChoose={mode =>
          settings.patchSettings({ defaultTask: { ...defaultTask, network: { ...network, mode } } })
        }
      />
      {network.mode === 'allowlist' && (
        <DomainAllowlist
          domains={domains}
          limit={DOMAIN_ALLOWLIST_MAX}
          onAdd={domain => list([...domains, domain])}
          onRemove={domain => list(domains.filter(other => other !== domain))}
        />
      )}
    </SettingsGroup>
  );
}

/** Of the virtual machine; its system sets them. */
function SandboxResources() {
  const t = useT();
  const { cpu, memoryMb, diskGb } = useStore(state => state.settings.sandboxLimits);
  return (
    <SettingsGroup
      title={t('settings.isolation.groupResources')}
      hint={t('settings.isolation.limitsHint')}
    >
      <SettingRow label={t('settings.isolation.cpu')}>{cpu}</SettingRow>
      <SettingRow label={t('settings.isolation.memory')}>{memoryMb}</SettingRow>
      <SettingRow label={t('settings.isolation.disk')}>{diskGb}</SettingRow>
    </SettingsGroup>
  );
}
