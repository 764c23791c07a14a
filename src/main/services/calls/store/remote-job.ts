/** The work of a transcription service on a call. The call's file keeps it; pages never see it. */
import { isIntegerWithin, isRecord } from '../../../../shared/unknown-values.ts';

export interface RemoteJob {
  /** As the service names it; null while it has none. */
  readonly jobId: string | null;
  /** Counts from 1. */
  readonly attempt: number;
}

export const NO_REMOTE_JOB: RemoteJob = { jobId: null, attempt: 1 };

export function remoteJobIn(stored: unknown): RemoteJob | null {
  const { remoteJobId, remoteAttempt } = isRecord(stored) ? stored : {};
  const jobId = typeof remoteJobId === 'string' && remoteJobId !== '' ? remoteJobId : null;
  const isCounted = isIntegerWithin(remoteAttempt, 1, Number.MAX_SAFE_INTEGER);
  const attempt = isCounted ? remoteAttempt : 1;
  return jobId === null && attempt === 1 ? null : { jobId, attempt };
}

/** Its part of the call's file. */
export function remoteJobFields({ jobId, attempt }: RemoteJob) {
  return {
    ...(jobId !== null && { remoteJobId: jobId }),
    ...(attempt > 1 && { remoteAttempt: attempt }),
  };
}
