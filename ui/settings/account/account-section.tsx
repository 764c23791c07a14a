/** Who is signed in, with how much money, and the key by which the router knows this computer. */
import { initialsOf } from '../../../src/application/texts/names.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Badge } from '../../kit/status-marks.tsx';
import { SettingRow } from '../parts/setting-row.tsx';
import { SettingsGroup } from '../parts/settings-group.tsx';
import { Funds } from './funds.tsx';
import './account-section.css';

export function AccountSection() {
  const t = useT();
  const { auth, capabilities } = useApp();
  const account = useStore(state => (state.auth.kind === 'signed-in' ? state.auth : null));
  return (
    <>
      <Profile />
      {account && (
        <SettingsGroup title={t('settings.account.money')}>
          <Funds />
          <Button variant="primary" icon="plus" onClick={() => auth.topUp()}>
            {t('account.topUp')}
          </Button>
        </SettingsGroup>
      )}
      <SettingsGroup title={t('settings.account.device')}>
        <SettingRow label={t('settings.account.key')} hint={t('settings.account.keyHint')}>
          {account ? <code className="account-key">{account.keyLabel}</code> : '—'}
        </SettingRow>
      </SettingsGroup>
      <div className="account-ways">
        <Button variant="ghost" icon="externalLink" onClick={() => auth.openCabinet()}>
          {t('settings.account.cabinet')}
        </Button>
        {!capabilities.controlled && (
          <Button variant="ghost" icon="logOut" onClick={() => auth.signOut()}>
            {t('settings.account.signOut')}
          </Button>
        )}
      </div>
    </>
  );
}

function Profile() {
  const t = useT();
  const user = useStore(({ auth }) => (auth.kind === 'signed-in' ? auth.user : null));
  const initials = initialsOf(user?.name ?? '');
  return (
    <div className="account-profile">
      <span className="account-profile-mark" aria-hidden="true">
        {initials || <Icon name="user" size={20} />}
      </span>
      {user ? (
        <div className="account-profile-text">
          <strong>{user.name}</strong>
          <span>{user.email}</span>
        </div>
      ) : (
        <Badge tone="warn">{t('auth.expired')}</Badge>
      )}
    </div>
  );
}
