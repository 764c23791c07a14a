import type { PermissionStepStatus } from '../../../src/application/onboarding/onboarding-state.ts';
import type { PermissionKey } from '../../../src/domain/onboarding/onboarding.ts';
import { APPLICATION_NAME } from '../../../src/shared/build-settings.ts';
import { useT } from '../../app/use-t.ts';
import { BrandMark } from '../../kit/brand-mark.tsx';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import type { IconName } from '../../kit/icon-paths.ts';

interface MacSettingsWindowArtProps {
  readonly permission: PermissionKey;
  readonly status: PermissionStepStatus;
}

const SIDE = ['wifi', 'bluetooth', 'network', 'notifications', 'general', 'privacy'] as const;

/** The page of the system's settings on which a permission is switched on. */
export function MacSettingsWindowArt({ permission, status }: MacSettingsWindowArtProps) {
  const t = useT();
  const isOfNotifications = permission === 'notifications';
  const selected = isOfNotifications ? 'notifications' : 'privacy';
  const isListed = permission === 'accessibility' || permission === 'screen';
  return (
    <div className={classNames('mac-window', status === 'idle' && 'is-faint')}>
      <div className="mac-side">
        <span className="mac-lights">
          <i />
          <i />
          <i />
        </span>
        <span className="mac-search">
          <Icon name="search" size={10} />
          {t('onboarding.mac.search')}
        </span>
        {SIDE.map(item => (
          <span key={item} className={item === selected ? 'is-selected' : undefined}>
            {t(`onboarding.mac.side.${item}`)}
          </span>
        ))}
      </div>
      <div className="mac-pane">
        <b className="mac-pane-title">
          <Icon name="chevronLeft" size={12} />
          {paneTitle()}
        </b>
        {isListed && (
          <span className="mac-pane-text">{t(`onboarding.perm.${permission}.desc`)}</span>
        )}
        <div className="mac-group">
          <AppRow name={appLabel()} on={status === 'granted'} pointed={status === 'waiting'} />
          {!isOfNotifications && <AppRow icon="terminal" name={t('onboarding.mac.terminal')} on />}
          {!isOfNotifications && <AppRow icon="users" name={t('onboarding.mac.calls')} />}
        </div>
        {!isOfNotifications && (
          <span className="mac-list-buttons">
            <Icon name="plus" size={12} />
            <Icon name="minus" size={12} />
          </span>
        )}
      </div>
    </div>
  );

  function paneTitle(): string {
    if (isListed) return t(`onboarding.perm.${permission}.pane`);
    return isOfNotifications ? APPLICATION_NAME : t('onboarding.automationPane');
  }

  function appLabel(): string {
    if (isListed) return APPLICATION_NAME;
    return t(
      isOfNotifications ? 'onboarding.perm.notifications.action' : 'onboarding.automationRow',
    );
  }
}

interface AppRowProps {
  /** The application's own mark without one. */
  readonly icon?: IconName;
  readonly name: string;
  readonly on?: boolean;
  readonly pointed?: boolean;
}

function AppRow({ icon, name, on = false, pointed = false }: AppRowProps) {
  return (
    <span className="mac-app">
      {icon ? <Icon name={icon} size={16} /> : <BrandMark size={16} />}
      {name}
      <i className={classNames('mac-switch', on && 'is-on', pointed && 'is-pointed')} />
    </span>
  );
}
