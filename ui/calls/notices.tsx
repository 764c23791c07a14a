/** What stands in the way of recording or transcribing, and what helps. */
import { useEffect, useState } from 'react';
import { formatGigabytes } from '../../src/application/calls/call-texts.ts';
import { transcriptionErrorKey } from '../../src/application/texts/screen-error-texts.ts';
import type { PermissionValue } from '../../src/domain/calls/recording.ts';
import type { TranscriptionSnapshot } from '../../src/domain/calls/transcription-state.ts';
import { useApp, useCapabilities } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Callout } from '../kit/callout.tsx';
import { DownloadStatus } from '../kit/download-status.tsx';

interface NoticeProps {
  readonly snapshot: TranscriptionSnapshot;
}

export function TranscriptionUnavailableNotice({ snapshot }: NoticeProps) {
  const t = useT();
  const { transcription } = useApp();
  return (
    <Callout
      title={t('transcription.unavailable.title')}
      actions={
        snapshot.server && (
          <Button size="sm" icon="cloud" onClick={() => void transcription.setEngine('server')}>
            {t('transcription.unavailable.toServer')}
          </Button>
        )
      }
    >
      {t('transcription.unavailable.text')}
    </Callout>
  );
}

/** The speech models on their way to this computer. */
export function ModelsStatus({ snapshot: { engine, models } }: NoticeProps) {
  const t = useT();
  const { transcription } = useApp();
  if (engine !== 'local') return null;
  switch (models.status) {
    case 'downloading': {
      const { received, total } = models;
      return (
        <DownloadStatus
          className="calls-notice"
          label={t('transcription.models.downloading')}
          detail={t('transcription.models.progress', {
            received: formatGigabytes(t, received),
            total: formatGigabytes(t, total),
          })}
          progress={total > 0 ? (received / total) * 100 : null}
        />
      );
    }
    case 'verifying':
      return (
        <DownloadStatus className="calls-notice" label={t('transcription.models.verifying')} />
      );
    case 'failed':
      return (
        <DownloadStatus
          failed
          className="calls-notice"
          label={t('transcription.models.failedTitle')}
          message={t(transcriptionErrorKey(models.error, 'transcription.models.failed'))}
          action={{
            label: t('transcription.retry'),
            icon: 'refresh',
            onClick: () => void transcription.installModels(),
          }}
        />
      );
    default:
      return null;
  }
}

export function CallPermissionsNotice({ snapshot: { permissions } }: NoticeProps) {
  const t = useT();
  const app = useApp();
  const isBrowser = useCapabilities().transcription?.capture === 'browser';
  const ownMicrophone = useBrowserMicrophone(isBrowser);
  const { microphone, systemAudio } = isBrowser
    ? { microphone: ownMicrophone, systemAudio: null }
    : permissions;
  const denied = [
    ...(microphone === 'denied' ? [t('transcription.perms.mic')] : []),
    ...(systemAudio === 'denied' ? [t('transcription.perms.system')] : []),
  ];
  if (denied.length === 0) return null;
  const items = denied.join(', ').toLowerCase();
  return (
    <Callout
      tone="warn"
      title={t('transcription.perms.deniedTitle', { items })}
      actions={
        <Button size="sm" onClick={() => app.openSettings('permissions')}>
          {t('transcription.perms.openSettings')}
        </Button>
      }
    >
      {t('transcription.perms.deniedText')}
    </Callout>
  );
}

function useBrowserMicrophone(enabled: boolean): PermissionValue {
  const { transcription } = useApp();
  const [permission, setPermission] = useState<PermissionValue>('prompt');
  useEffect(
    () => (enabled ? transcription.watchBrowserMicrophone(setPermission) : undefined),
    [enabled, transcription],
  );
  return permission;
}

/** Upgrade: the host is too old to know of calls, so trying again doesn't help. */
export function LoadErrorNotice({ upgrade }: { readonly upgrade: boolean }) {
  const t = useT();
  const { transcription } = useApp();
  if (upgrade) return <Callout tone="warn">{t('transcription.load.upgrade')}</Callout>;
  return (
    <Callout
      tone="warn"
      actions={
        <Button size="sm" icon="refresh" onClick={() => void transcription.load()}>
          {t('transcription.retry')}
        </Button>
      }
    >
      {t('transcription.load.failed')}
    </Callout>
  );
}
