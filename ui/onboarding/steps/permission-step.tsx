/** How one permission of the system is given, and whether it is there by now. */
import { useEffect } from 'react';
import { onboardingPermissionStatus } from '../../../src/application/onboarding/onboarding-state.ts';
import { PERMISSION_KEYS, type PermissionKey } from '../../../src/domain/onboarding/onboarding.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useInterval } from '../../app/use-interval.ts';
import { useT } from '../../app/use-t.ts';
import { MacPermissionPanes } from '../art/mac-permission-panes.tsx';
import { PermissionState } from './permission-state.tsx';
import { StepCopy } from './step-copy.tsx';

const LOOK_EVERY_MS = 1500;

export function PermissionStep({ permission }: { readonly permission: PermissionKey }) {
  const { onboarding } = useApp();
  const t = useT();
  const status = useStore(state => onboardingPermissionStatus(permission, state.onboarding));
  useInterval(() => void onboarding.refreshOsPermissions(), LOOK_EVERY_MS, {
    enabled: status === 'waiting',
  });
  useEffect(() => {
    // The user comes back from the system's settings.
    const look = () => void onboarding.refreshOsPermissions();
    addEventListener('focus', look);
    return () => removeEventListener('focus', look);
  }, [onboarding]);
  return (
    <div className="onboarding-columns">
      <StepCopy
        eyebrow={t('onboarding.perm.eyebrow', {
          n: PERMISSION_KEYS.indexOf(permission) + 1,
          total: PERMISSION_KEYS.length,
        })}
        title={t(`onboarding.perm.${permission}.title`)}
        text={t(`onboarding.perm.${permission}.why`)}
      >
        <h2 className="onboarding-how">{t('onboarding.perm.howTo')}</h2>
        <ol className="onboarding-how-list">
          <li>{t(`onboarding.perm.${permission}.how1`)}</li>
          <li>{t(`onboarding.perm.${permission}.how2`)}</li>
          <li>{t(`onboarding.perm.${permission}.how3`)}</li>
        </ol>
        <PermissionState permission={permission} status={status} />
      </StepCopy>
      <div className="onboarding-art is-desk" aria-hidden="true">
        <MacPermissionPanes permission={permission} status={status} />
      </div>
    </div>
  );
}
