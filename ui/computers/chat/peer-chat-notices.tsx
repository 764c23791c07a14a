import { absenceText } from '../../../src/application/computers/device-texts.ts';
import { peerErrorText } from '../../../src/application/texts/screen-error-texts.ts';
import type { RemoteDevice } from '../../../src/domain/computers/remote-control.ts';
import { useHomeApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { Icon } from '../../kit/icon.tsx';
import './peer-chat-notices.css';

interface PeerChatNoticesProps {
  readonly device: RemoteDevice | undefined;
  /** The code of why its lists could not be read. */
  readonly error: string | null;
  /** Its feed was too long to be sent whole. */
  readonly truncated: boolean;
}

/** Why what is shown of the other computer may be old, or not all of it. */
export function PeerChatNotices({ device, error, truncated }: PeerChatNoticesProps) {
  const t = useT();
  const { peers } = useHomeApp();
  if (!device) return null;
  const absence = absenceText(t, device);
  const isAsleep = device.presence === 'sleeping';
  return (
    <>
      {absence !== null && (
        <p className="peer-notice" role="status">
          <Icon name={isAsleep ? 'moon' : 'wifiOff'} />
          <span>
            <strong>{absence}</strong> {t(isAsleep ? 'peers.sleepHint' : 'peers.offlineHint')}
          </span>
        </p>
      )}
      {absence === null && error !== null && (
        <RetryCallout retry={() => peers.refresh()}>{peerErrorText(t, error)}</RetryCallout>
      )}
      {truncated && (
        <p className="peer-notice">
          <Icon name="clock" />
          {t('peers.feedTruncated', { name: device.name })}
        </p>
      )}
    </>
  );
}
