import type { Presence } from '../../src/domain/computers/devices.ts';
import { useT } from '../app/use-t.ts';
import { Dot, StatusIcon } from '../kit/status-marks.tsx';

interface PresenceBadgeProps {
  readonly presence: Presence;
  readonly size?: number;
}

/** Whether another computer is there, and at work. */
export function PresenceBadge({ presence, size = 16 }: PresenceBadgeProps) {
  const t = useT();
  const label = t(`peers.presence.${presence}`);
  if (presence === 'sleeping') {
    return <StatusIcon icon="moon" tone="info" label={label} size={size} />;
  }
  if (presence === 'offline') {
    return <StatusIcon icon="wifiOff" tone="neutral" label={label} size={size} />;
  }
  const isBusy = presence === 'busy';
  return (
    <span role="img" aria-label={label} title={label}>
      <Dot tone={isBusy ? 'accent' : 'ok'} pulse={isBusy} />
    </span>
  );
}
