import { useState } from 'react';
import { isNightlyVersion } from '../../../src/domain/updates/release-version.ts';
import { UPDATE_CHANNELS } from '../../../src/domain/updates/update-state.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Callout } from '../../kit/callout.tsx';
import { ConfirmDialog } from '../../kit/overlays/confirm-dialog.tsx';
import { SegmentedControl } from '../../kit/segmented-control.tsx';
import { SettingRow } from '../parts/setting-row.tsx';

/** Tested releases, or what was built last night: the second one has to be confirmed. */
export function UpdateChannel() {
  const t = useT();
  const { updates, version } = useApp();
  const channel = useStore(({ ui }) => ui.updateChannel);
  const isInstalling = useStore(({ ui }) => ui.updateInstall !== null);
  const [isConfirming, setConfirming] = useState(false);
  if (channel === null) return null;
  return (
    <>
      <SettingRow
        label={t('settings.updates.channel')}
        hint={t(`settings.updates.channelHint.${channel}`)}
      >
        <SegmentedControl
          label={t('settings.updates.channel')}
          options={UPDATE_CHANNELS.map(value => ({
            value,
            label: t(`settings.updates.channel.${value}`),
          }))}
          value={channel}
          disabled={isInstalling}
          onChange={next => {
            if (next === channel) return;
            if (next === 'nightly') setConfirming(true);
            else void updates.setUpdateChannel(next);
          }}
        />
      </SettingRow>
      {channel === 'stable' && isNightlyVersion(version) && (
        <Callout>{t('settings.updates.stableReturn')}</Callout>
      )}
      <ConfirmDialog
        open={isConfirming}
        title={t('settings.updates.nightly.confirmTitle')}
        confirmLabel={t('settings.updates.nightly.confirm')}
        onCancel={() => setConfirming(false)}
        onConfirm={() => {
          setConfirming(false);
          void updates.setUpdateChannel('nightly');
        }}
      >
        <p>{t('settings.updates.nightly.confirmText')}</p>
        <p>{t('settings.updates.nightly.confirmAccount')}</p>
      </ConfirmDialog>
    </>
  );
}
