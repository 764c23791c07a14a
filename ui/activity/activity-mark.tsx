import type { ActivityStatus } from '../../src/application/activity/shell-tasks.ts';
import { useT } from '../app/use-t.ts';
import { Spinner } from '../kit/spinner.tsx';
import { StatusIcon } from '../kit/status-marks.tsx';

const ENDS = {
  done: { icon: 'check', tone: 'ok' },
  error: { icon: 'alertCircle', tone: 'err' },
  stopped: { icon: 'stop', tone: 'neutral' },
} as const;

/** How a subagent or a command stands. */
export function ActivityMark({ status }: { readonly status: ActivityStatus }) {
  const t = useT();
  const label = t(`activity.status.${status}`);
  if (status === 'running') {
    // No live region, which a spinner with a name would be: a panel has many of them.
    return (
      <span role="img" aria-label={label} title={label} className="status-icon">
        <Spinner />
      </span>
    );
  }
  return <StatusIcon {...ENDS[status]} size={14} label={label} />;
}
