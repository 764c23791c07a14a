/** What the system lets agents do with the programs of this computer, and calls be recorded by. */
import { useEffect } from 'react';
import {
  type ComputerPermission,
  computerPermissions,
} from '../../../src/application/sandbox/computer-permissions.ts';
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Dot } from '../../kit/status-marks.tsx';
import { SettingRow } from '../parts/setting-row.tsx';
import { SettingsGroup } from '../parts/settings-group.tsx';
import { CallPermissions } from './call-permissions.tsx';
import './permissions-section.css';

export function PermissionsSection() {
  const { localPlace } = useCapabilities();
  return (
    <>
      {localPlace && <ComputerPermissions />}
      <CallPermissions />
    </>
  );
}

function ComputerPermissions() {
  const t = useT();
  const { onboarding, sandbox } = useApp();
  const { executionPlatform } = useCapabilities();
  const permissions = computerPermissions(useStore(state => state.hostPermissions));
  const isMissing = permissions.some(({ state }) => state === 'missing');

  useEffect(() => {
    const refresh = () => void sandbox.refreshHostPermissions();
    refresh();
    // The user may come back from the settings of the system.
    addEventListener('focus', refresh);
    return () => removeEventListener('focus', refresh);
  }, [sandbox]);

  return (
    <SettingsGroup title={t('settings.permissions.computer')} hint={t('settings.computer.perChat')}>
      {permissions.map(permission => (
        <SettingRow key={permission.id} label={t(`settings.computer.${permission.id}`)}>
          <PermissionState permission={permission} />
        </SettingRow>
      ))}
      {permissions.length === 0 && <p>{t('settings.permissions.notNeeded')}</p>}
      {isMissing && executionPlatform !== 'win32' && (
        <p className="setting-hint">{t(`settings.computer.hint.${executionPlatform}`)}</p>
      )}
      {isMissing && executionPlatform === 'darwin' && (
        <Button
          size="sm"
          variant="ghost"
          icon="list"
          onClick={() => void onboarding.restartOnboarding('permissions')}
        >
          {t('settings.computer.walkthrough')}
        </Button>
      )}
    </SettingsGroup>
  );
}

function PermissionState({
  permission: { id, state },
}: {
  readonly permission: ComputerPermission;
}) {
  const t = useT();
  const { onboarding } = useApp();
  const { executionPlatform } = useCapabilities();
  if (state === 'granted') {
    return (
      <span className="permission-state">
        <Icon name="check" />
        {t('settings.computer.granted')}
      </span>
    );
  }
  if (executionPlatform === 'darwin') {
    return (
      <Button
        size="sm"
        variant="primary"
        icon="externalLink"
        onClick={() => void onboarding.openOsSettings(id)}
      >
        {t('settings.computer.grant')}
      </Button>
    );
  }
  return (
    <span className="permission-state">
      <Dot tone="err" />
      {t('settings.computer.missing')}
    </span>
  );
}
