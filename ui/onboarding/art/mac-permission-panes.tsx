/** A drawn Mac that shows where the user has to click for a permission. */
import type { ReactNode } from 'react';
import type { PermissionStepStatus } from '../../../src/application/onboarding/onboarding-state.ts';
import type { PermissionKey } from '../../../src/domain/onboarding/onboarding.ts';
import { useT } from '../../app/use-t.ts';
import { BrandMark } from '../../kit/brand-mark.tsx';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import { MacSettingsWindowArt } from './mac-settings-window-art.tsx';
import './mac.css';

interface MacPermissionPanesProps {
  readonly permission: PermissionKey;
  readonly status: PermissionStepStatus;
}

export function MacPermissionPanes({ permission, status }: MacPermissionPanesProps) {
  const t = useT();
  const active = status !== 'idle' && status !== 'denied';
  const inSettings =
    permission === 'accessibility' || permission === 'screen' || status === 'waiting';
  return (
    <figure className="mac">
      <div className="mac-desk">
        <div className="mac-menu">
          <span>{t('onboarding.mac.menu')}</span>
          <span>{t('onboarding.mac.clock')}</span>
        </div>
        <div className="mac-floor">{deskOf()}</div>
      </div>
      {status !== 'granted' && status !== 'waiting' && <figcaption>{caption()}</figcaption>}
    </figure>
  );

  function deskOf(): ReactNode {
    if (inSettings) return <MacSettingsWindowArt permission={permission} status={status} />;
    if (status === 'granted') return <Icon name="circleCheck" size={96} className="mac-granted" />;
    return permission === 'notifications' ? (
      <NotificationArt active={active} />
    ) : (
      <AutomationArt active={active} />
    );
  }

  function caption(): string {
    const asks = permission === 'notifications' || permission === 'automation';
    return asks && active
      ? t(`onboarding.perm.${permission}.captionActive`)
      : t(`onboarding.perm.${permission}.caption`);
  }
}

interface PromptProps {
  readonly active: boolean;
}

function NotificationArt({ active }: PromptProps) {
  const t = useT();
  return (
    <div className={classNames('mac-banner', !active && 'is-faint')}>
      <BrandMark size={32} />
      <div>
        <b>{t('onboarding.mac.notifTitle')}</b>
        <span>{t('onboarding.mac.notifText')}</span>
      </div>
      <div className="mac-options">
        <span className={classNames('mac-button', active && 'is-pointed')}>
          {t('onboarding.mac.options')}
          <Icon name="chevronDown" size={12} />
        </span>
        {active && (
          <div className="mac-drop-down">
            <span className="is-pointed">{t('onboarding.mac.allow')}</span>
            <span>{t('onboarding.mac.dontAllow')}</span>
          </div>
        )}
      </div>
    </div>
  );
}

function AutomationArt({ active }: PromptProps) {
  const t = useT();
  return (
    <div className={classNames('mac-alert', !active && 'is-faint')}>
      <BrandMark size={56} />
      <b>{t('onboarding.mac.autoTitle')}</b>
      <span>{t('onboarding.mac.autoText')}</span>
      <div className="mac-alert-buttons">
        <span className="mac-button">{t('onboarding.mac.dontAllow')}</span>
        <span className={classNames('mac-button', active && 'is-pointed')}>
          {t('onboarding.mac.allow')}
        </span>
      </div>
    </div>
  );
}
