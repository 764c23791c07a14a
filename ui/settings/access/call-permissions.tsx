/** What has to be allowed before calls can be recorded. */
import { useEffect, useState } from 'react';
import {
  CALL_PERMISSION_TEXTS,
  type CallPermission,
  callPermissions,
} from '../../../src/application/calls/call-permissions.ts';
import type { PermissionValue } from '../../../src/domain/calls/recording.ts';
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { useErrorToast } from '../../calls/use-error-toast.ts';
import { Button } from '../../kit/button.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Dot } from '../../kit/status-marks.tsx';
import { SettingRow } from '../parts/setting-row.tsx';
import { SettingsGroup } from '../parts/settings-group.tsx';

export function CallPermissions() {
  const t = useT();
  const { transcription, onboarding, sandbox } = useApp();
  const capabilities = useCapabilities();
  const isBrowser = capabilities.transcription?.capture === 'browser';
  const [browserMicrophone, setBrowserMicrophone] = useState<PermissionValue>('prompt');
  const capture = useStore(state => state.transcription?.permissions ?? null);
  const host = useStore(state => state.hostPermissions);
  const permissions = callPermissions(capabilities, { capture, host, browserMicrophone });
  const granting = useAction({ onError: useErrorToast() });

  useEffect(() => {
    const refresh = () => void transcription.load();
    refresh();
    if (isBrowser) return transcription.watchBrowserMicrophone(setBrowserMicrophone);
    // The user may come back from the settings of the system.
    addEventListener('focus', refresh);
    return () => removeEventListener('focus', refresh);
  }, [transcription, isBrowser]);

  if (!permissions) return null;
  const grant = async ({ id }: CallPermission) => {
    if (isBrowser) {
      setBrowserMicrophone(await transcription.requestBrowserMicrophone());
    } else if (id === 'browserCalls') {
      await onboarding.openOsSettings('screen');
      await sandbox.refreshHostPermissions();
    } else {
      await transcription.requestPermission(id);
    }
  };
  const isDenied = permissions.some(({ state }) => state === 'denied');
  return (
    <SettingsGroup
      title={t('settings.permissions.calls')}
      hint={t(
        isBrowser ? 'settings.permissions.callsLeadBrowser' : 'settings.permissions.callsLead',
      )}
    >
      {permissions.map(permission => {
        const key = CALL_PERMISSION_TEXTS[permission.id];
        return (
          <SettingRow key={permission.id} label={t(key)} hint={t(`${key}Text`)}>
            <CallPermissionState
              permission={permission}
              leadsOut={
                !isBrowser && (permission.state === 'denied' || permission.id === 'browserCalls')
              }
              onGrant={() => void granting.run(() => grant(permission))}
            />
          </SettingRow>
        );
      })}
      {permissions.length === 0 && <p>{t('settings.permissions.notNeeded')}</p>}
      {isDenied && !isBrowser && (
        <p className="setting-hint">{t('settings.transcription.deniedHint')}</p>
      )}
      {isBrowser && <p className="setting-hint">{t('transcription.perms.tabText')}</p>}
    </SettingsGroup>
  );
}

interface CallPermissionStateProps {
  readonly permission: CallPermission;
  /** To the settings of the system. */
  readonly leadsOut: boolean;
  readonly onGrant: () => void;
}

function CallPermissionState({ permission, leadsOut, onGrant }: CallPermissionStateProps) {
  const t = useT();
  const { id, state } = permission;
  if (state === 'granted') {
    return (
      <span className="permission-state">
        <Icon name="check" />
        {t('settings.computer.granted')}
      </span>
    );
  }
  const grant = t('settings.computer.grant');
  return (
    <span className="permission-state">
      {state === 'denied' && (
        <>
          <Dot tone="err" />
          {t('settings.computer.missing')}
        </>
      )}
      <Button
        size="sm"
        variant={id === 'browserCalls' ? 'default' : 'primary'}
        icon={leadsOut ? 'externalLink' : undefined}
        aria-label={`${grant}: ${t(CALL_PERMISSION_TEXTS[id])}`}
        onClick={onGrant}
      >
        {grant}
      </Button>
    </span>
  );
}
