import { formatShortTime } from '../../../src/application/texts/formats.ts';
import { peerErrorText } from '../../../src/application/texts/screen-error-texts.ts';
import { isDeviceReachable } from '../../../src/domain/computers/peers.ts';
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
}

/** Why what is shown of the other computer may be old. */
export function PeerChatNotices({ device, error }: PeerChatNoticesProps) {
  const t = useT();
  const { peers } = useHomeApp();
  if (!device) return null;
  if (!isDeviceReachable(device)) {
    const isAsleep = device.presence === 'sleeping';
    const time = formatShortTime(device.presenceAt, t.language);
    return (
      <p className="peer-away" role="status">
        <Icon name={isAsleep ? 'moon' : 'wifiOff'} />
        <span>
          <strong>{t(isAsleep ? 'peers.sleptAt' : 'peers.seenAt', { time })}</strong>{' '}
          {t(isAsleep ? 'peers.sleepHint' : 'peers.offlineHint')}
        </span>
      </p>
    );
  }
  if (error === null) return null;
  return <RetryCallout retry={() => peers.refresh()}>{peerErrorText(t, error)}</RetryCallout>;
}
