import type { ActivityStatus } from '../../src/application/activity/shell-tasks.ts';
import { useT } from '../app/use-t.ts';
import { StatusIcon } from '../kit/status-marks.tsx';

const MARKS = {
  running: { icon: 'spinner', tone: 'neutral' },
  done: { icon: 'check', tone: 'ok' },
  error: { icon: 'alertCircle', tone: 'err' },
  stopped: { icon: 'stop', tone: 'neutral' },
} as const;

/** How a subagent or a command stands. */
export function ActivityMark({ status }: { readonly status: ActivityStatus }) {
  const t = useT();
  return <StatusIcon {...MARKS[status]} size={14} label={t(`activity.status.${status}`)} />;
}
