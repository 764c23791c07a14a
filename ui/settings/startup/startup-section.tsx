/** What closing the window means, and whether the application starts with the user's session. */
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Switch } from '../../kit/switch.tsx';
import { trayPlaceOf } from './tray-place.ts';

export function StartupSection() {
  const t = useT();
  const { settings } = useApp();
  const place = trayPlaceOf(useCapabilities().executionPlatform);
  const closeToTray = useStore(state => state.settings.closeToTray);
  const launchAtLogin = useStore(state => state.settings.launchAtLogin);
  return (
    <>
      <Switch
        label={t(`settings.startup.closeToTray.${place}`)}
        description={t(
          closeToTray
            ? `settings.startup.closeToTrayOn.${place}`
            : 'settings.startup.closeToTrayOff',
        )}
        checked={closeToTray}
        onChange={toTray => settings.patchSettings({ closeToTray: toTray })}
      />
      <Switch
        label={t('settings.startup.launchAtLogin')}
        description={t(
          closeToTray
            ? `settings.startup.launchAtLoginHint.${place}`
            : 'settings.startup.launchAtLoginHintWindow',
        )}
        checked={launchAtLogin}
        onChange={atLogin => settings.patchSettings({ launchAtLogin: atLogin })}
      />
    </>
  );
}
