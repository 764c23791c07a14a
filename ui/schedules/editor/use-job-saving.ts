/** Saves the task in the editor as a job of its server. */
import { useState } from 'react';
import type { ServerScheduleInput } from '../../../src/application/schedules/server-schedules-controller.ts';
import { scheduleErrorText } from '../../../src/application/texts/screen-error-texts.ts';
import { portErrorCode } from '../../../src/domain/ports/port-errors.ts';
import type { RemoteConnectionInfo } from '../../../src/domain/servers/remote-connections.ts';
import type { RemoteJobView } from '../../../src/domain/servers/server-jobs.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';

/** For these no job was made, and another time is what the task needs. */
const NEEDS_OTHER_TIME: readonly (string | undefined)[] = [
  'schedule-once-in-past',
  'schedule-once-already-triggered',
];

export function useJobSaving(
  job: RemoteJobView | undefined,
  onPrepared: (settings: TaskSettings) => void,
) {
  const t = useT();
  const { serverSchedules } = useApp();
  const [requestId, setRequestId] = useState(() => crypto.randomUUID());
  const [error, setError] = useState<string | null>(null);
  /** The server may have made the job already: only the very same draft can't make a second one. */
  const [isSent, setSent] = useState(false);

  /** Answers whether it was saved. */
  const save = async (
    connection: RemoteConnectionInfo,
    input: Omit<ServerScheduleInput, 'job' | 'requestId'>,
  ): Promise<boolean> => {
    setError(null);
    try {
      await serverSchedules.save(connection, { ...input, job, requestId }, settings => {
        onPrepared(settings);
        setSent(!job);
      });
      return true;
    } catch (failure) {
      if (NEEDS_OTHER_TIME.includes(portErrorCode(failure))) {
        setSent(false);
        setRequestId(crypto.randomUUID());
      }
      setError(scheduleErrorText(t, failure));
      return false;
    }
  };
  return { save, error, isSent };
}
