/** Whether the user hears of tasks while looking elsewhere, and how loudly. */
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Switch } from '../../kit/switch.tsx';
import { BrowserSwitch, useBrowserNotifications } from './browser-notifications.tsx';

export function NotificationsSection() {
  const { capabilities } = useApp();
  return capabilities.notifications === 'browser' ? <InBrowser /> : <OnDesktop />;
}

function OnDesktop() {
  const t = useT();
  const { settings } = useApp();
  const shown = useStore(state => state.settings.notifications);
  return (
    <>
      <Switch
        label={t('notifications.enable')}
        description={t('notifications.hint')}
        checked={shown}
        onChange={notifications => settings.patchSettings({ notifications })}
      />
      <SoundSwitch disabled={!shown} />
    </>
  );
}

function InBrowser() {
  const browser = useBrowserNotifications();
  return (
    <>
      <BrowserSwitch {...browser} />
      <SoundSwitch disabled={!browser.isOn} />
    </>
  );
}

function SoundSwitch({ disabled }: { readonly disabled: boolean }) {
  const t = useT();
  const { settings } = useApp();
  const sound = useStore(state => state.settings.notificationSound);
  return (
    <Switch
      label={t('notifications.sound')}
      description={t('notifications.soundHint')}
      checked={sound}
      disabled={disabled}
      onChange={notificationSound => settings.patchSettings({ notificationSound })}
    />
  );
}
