/** Whether the desktop tells of tasks while the user looks elsewhere, and how loudly. */
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Switch } from '../../kit/switch.tsx';

export function NotificationsSection() {
  const t = useT();
  const { settings } = useApp();
  const shown = useStore(state => state.settings.notifications);
  const sound = useStore(state => state.settings.notificationSound);
  return (
    <>
      <Switch
        label={t('notifications.enable')}
        description={t('notifications.hint')}
        checked={shown}
        onChange={notifications => settings.patchSettings({ notifications })}
      />
      <Switch
        label={t('notifications.sound')}
        description={t('notifications.soundHint')}
        checked={sound}
        disabled={!shown}
        onChange={notificationSound => settings.patchSettings({ notificationSound })}
      />
    </>
  );
}
