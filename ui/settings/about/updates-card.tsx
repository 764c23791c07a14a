/** How newer versions come onto this computer, and whether there is one. */
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import { Switch } from '../../kit/switch.tsx';
import { UpdateChannel } from './update-channel.tsx';

export function UpdatesCard() {
  const t = useT();
  const { updates, capabilities } = useApp();
  const isChecking = useStore(({ ui }) => ui.updateCheck === 'checking');
  return (
    <>
      <AutomaticUpdates />
      <FoundUpdate />
      {capabilities.controlled && <RemoteInstallation />}
      <div className="about-check">
        <Button icon="refresh" disabled={isChecking} onClick={() => updates.checkForUpdates()}>
          {t('settings.updates.check')}
        </Button>
        {isChecking && <Spinner />}
      </div>
      <UpdateChannel />
    </>
  );
}

function AutomaticUpdates() {
  const t = useT();
  const { settings } = useApp();
  const auto = useStore(state => state.settings.updates.auto);
  const known = useStore(({ ui }) => ui.updateAutomatic);
  const isAutomatic = useStore(({ ui }) => ui.updateAutomatic === true && !ui.updateManual);
  const hint = isAutomatic ? 'settings.updates.autoHint' : 'settings.updates.off';
  return (
    <Switch
      label={t('settings.updates.auto')}
      description={known === null ? undefined : t(hint)}
      checked={isAutomatic && auto}
      disabled={!isAutomatic}
      onChange={next => settings.patchSettings({ updates: { auto: next } })}
    />
  );
}

function FoundUpdate() {
  const t = useT();
  const { updates, capabilities } = useApp();
  const available = useStore(({ ui }) => ui.updateAvailable);
  const manual = useStore(({ ui }) => ui.updateManual);
  const isInstalling = useStore(({ ui }) => ui.updateInstall !== null || ui.updateQueued);
  const isLatest = useStore(({ ui }) => ui.updateCheck === 'latest');
  if (available) {
    const install = (
      <Button
        size="sm"
        variant="primary"
        busy={isInstalling}
        onClick={() => updates.installUpdate()}
      >
        {t('banner.update.install')}
      </Button>
    );
    return (
      <Callout actions={install}>{t('settings.updates.available', { version: available })}</Callout>
    );
  }
  if (manual && capabilities.controlled) {
    return <Callout>{t('update.manual.remote', { version: manual.version })}</Callout>;
  }
  if (manual) {
    const download = (
      <Button size="sm" variant="primary" icon="download" onClick={() => updates.downloadUpdate()}>
        {t('update.manual.download')}
      </Button>
    );
    return <Callout actions={download}>{t('update.manual', { version: manual.version })}</Callout>;
  }
  return isLatest ? <Callout tone="ok">{t('settings.updates.upToDate')}</Callout> : null;
}

/** On this computer the whole window tells. */
function RemoteInstallation() {
  const t = useT();
  const install = useStore(({ ui }) => ui.updateInstall);
  const version = useStore(({ ui }) => ui.updateAvailable) ?? '';
  return install && <Callout>{t(`update.overlay.${install.phase}`, { version })}</Callout>;
}
