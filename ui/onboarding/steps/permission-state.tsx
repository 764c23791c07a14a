/** What the user can do for a permission now, or what is waited for. */
import type { ReactNode } from 'react';
import type { PermissionStepStatus } from '../../../src/application/onboarding/onboarding-state.ts';
import type { PermissionKey } from '../../../src/domain/onboarding/onboarding.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout, CalloutHostContext } from '../../kit/callout.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Spinner } from '../../kit/spinner.tsx';

interface PermissionStateProps {
  readonly permission: PermissionKey;
  readonly status: PermissionStepStatus;
}

export function PermissionState({ permission, status }: PermissionStateProps) {
  const { onboarding } = useApp();
  const t = useT();
  const request = () => onboarding.requestOsPermission(permission);
  const openSettings = () => onboarding.openOsSettings(permission);
  switch (status) {
    case 'idle':
      return (
        <Actions>
          <Button variant="primary" size="lg" onClick={request}>
            {t(`onboarding.perm.${permission}.action`)}
          </Button>
        </Actions>
      );
    case 'prompt':
      return <StateLine mark={<Spinner />}>{t('onboarding.perm.prompt')}</StateLine>;
    case 'confirm':
      return (
        <>
          <StateLine>{t('onboarding.perm.confirmTitle')}</StateLine>
          <p className="onboarding-note">{t('onboarding.perm.confirmText')}</p>
          <Actions>
            <Button
              variant="primary"
              onClick={() => onboarding.confirmOsPermission('notifications')}
            >
              {t('onboarding.perm.confirmYes')}
            </Button>
            <Button onClick={openSettings}>{t('onboarding.perm.confirmNo')}</Button>
          </Actions>
        </>
      );
    case 'waiting':
      return <Waiting permission={permission} />;
    case 'denied':
      return (
        // In place: a passing notice would be gone when the user is back from the settings.
        <CalloutHostContext value={undefined}>
          <Callout tone="err" title={t('onboarding.perm.deniedTitle')}>
            {t(
              permission === 'notifications'
                ? 'onboarding.perm.notifications.deniedText'
                : 'onboarding.perm.deniedText',
              { path: t(`onboarding.perm.${permission}.path`) },
            )}
          </Callout>
          <Actions>
            <Button variant="primary" onClick={openSettings}>
              {t('onboarding.perm.openSettings')}
            </Button>
            {permission === 'notifications' && (
              <Button onClick={request}>{t('common.retry')}</Button>
            )}
          </Actions>
        </CalloutHostContext>
      );
    case 'granted':
      return (
        <StateLine mark={<Icon name="circleCheck" size={18} className="onboarding-granted" />}>
          {t('onboarding.perm.granted')}
        </StateLine>
      );
  }
}

function Waiting({ permission }: Pick<PermissionStateProps, 'permission'>) {
  const { onboarding } = useApp();
  const t = useT();
  const forScreen = permission === 'screen';
  const restart = (
    <Button
      variant={forScreen ? 'primary' : 'default'}
      onClick={() => onboarding.relaunchForPermissions()}
    >
      {t('onboarding.perm.restart')}
    </Button>
  );
  return (
    <>
      <StateLine mark={<Spinner />}>{t('onboarding.perm.waitingTitle')}</StateLine>
      <p className="onboarding-note">{t('onboarding.perm.waitingText')}</p>
      <p className="onboarding-note">
        {t(forScreen ? 'onboarding.perm.restartHint.screen' : 'onboarding.perm.restartHint')}
      </p>
      <Actions>
        {forScreen && restart}
        {permission === 'notifications' && (
          <Button onClick={() => onboarding.confirmOsPermission(permission)}>
            {t('onboarding.perm.confirmYes')}
          </Button>
        )}
        <Button onClick={() => onboarding.openOsSettings(permission)}>
          {t('onboarding.perm.reopenSettings')}
        </Button>
        {!forScreen && restart}
      </Actions>
      {(forScreen || permission === 'accessibility') && (
        <p className="onboarding-note">{t('onboarding.perm.missingApp')}</p>
      )}
    </>
  );
}

function Actions({ children }: { readonly children: ReactNode }) {
  return <div className="onboarding-actions">{children}</div>;
}

interface StateLineProps {
  readonly mark?: ReactNode;
  readonly children: ReactNode;
}

function StateLine({ mark, children }: StateLineProps) {
  return (
    <p className="onboarding-state" role="status">
      {mark}
      {children}
    </p>
  );
}
