/**
 * Makes a job of a draft, and hands it the task of this computer whose place it takes. The task is
 * fenced off here before the job may run there; whatever fails after that, it is never given back.
 */
import { portErrorCode, VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { ServerJob } from '../../../../domain/servers/server-jobs.ts';
import type { HandoffRecords, OpenHandoff } from './handoff-records.ts';
import {
  type Awaited,
  directPlace,
  type JobServers,
  managedPlace,
  publishedProject,
} from './job-place.ts';
import type { JobRequests } from './job-requests.ts';

/** What a run may use of a managed server. */
const RUN_LIMITS = {
  cpuMillis: 1000,
  memoryMiB: 2048,
  pids: 256,
  dataMiB: 4096,
  inodes: 100_000,
  stagingMiB: 4096,
  durationMs: 2 * 3_600_000,
  egressBytes: 20 * 1024 ** 3,
  egressBytesPerSecond: 5 * 1024 ** 2,
  connections: 32,
};

export type ClaimLocalTask = (taskId: string, handoffId: string, onceAt?: number) => void;

export interface HandoffServices {
  readonly servers: JobServers;
  readonly requests: JobRequests;
  readonly records: HandoffRecords;
  /** From then on the task never runs here. */
  readonly claim: ClaimLocalTask;
}

/** Goes on from wherever the hand-over stands. `observed`: the job, when it was just read. */
export async function advanceHandoff(
  services: HandoffServices,
  known: OpenHandoff,
  answered: Awaited,
  observed?: ServerJob,
): Promise<ServerJob> {
  const { requests, records, claim } = services;
  const { id, connectionId, jobId, revision } = known;
  if (jobId !== null) {
    const jobs = await answered(requests.list(connectionId));
    const active = jobs.find(
      job =>
        job.id === jobId &&
        isOurs(job, known) &&
        job.ownership === 'server' &&
        job.revision >= (revision ?? 0),
    );
    if (active) {
      records.seen(known, active);
      return active;
    }
  }
  const prepared = await prepare(services, known, answered);
  let record = prepared.record;
  const { schedule, localTaskId } = record.input;
  const fence = () => {
    const onceAt = schedule.kind === 'once' ? schedule.at : undefined;
    if (localTaskId !== undefined) claim(localTaskId, id, onceAt);
    record = records.save({ ...record, phase: 'local-disabled' });
  };
  // Its one run would be lost if the server then couldn't make the job.
  if (schedule.kind !== 'once' && record.phase === 'intent') fence();
  try {
    const found =
      observed ??
      (await answered(requests.list(connectionId))).find(({ handoffId }) => handoffId === id);
    let job = found ?? (await answered(requests.create(connectionId, prepared.creation)));
    if (!isOurs(job, record)) throw new VerdalError('remote-schedule-owner-mismatch');
    if (record.phase === 'intent' && job.ownership !== 'revoked') fence();
    const seen = records.seen(record, job);
    if (seen.phase === 'revoked') throw new VerdalError('remote-schedule-revoked');
    record = seen;
    if (job.ownership === 'pending') {
      job = activated(job, await answered(requests.activate(connectionId, job)));
      records.seen(record, job);
    }
    return job;
  } catch (error) {
    const latest = records.of(connectionId).find(other => other.id === id);
    // The server was forgotten meanwhile.
    if (!latest) throw error;
    if (portErrorCode(error) === 'schedule-handoff-removed') {
      records.revoke(latest);
      throw new VerdalError('remote-schedule-revoked');
    }
    if (latest.phase !== 'revoked' && latest.phase !== 'intent') {
      records.save({ ...latest, phase: 'unknown' });
    }
    throw error;
  }
}

async function prepare(
  { servers, records }: HandoffServices,
  record: OpenHandoff,
  answered: Awaited,
) {
  const { id: handoffId, connectionId, ownershipGeneration, input } = record;
  const { localTaskId: _, requestId: __, modelId: ___, reasoningEffort: ____, ...job } = input;
  const identity = { handoffId, ownershipGeneration };
  if (servers.get(connectionId).kind === 'opencode') {
    const { directory, model, variant } = await directPlace(servers, connectionId, input, answered);
    const place = { directory, model, ...(variant !== null && { variant }) };
    return { record, creation: { ...job, ...place, ...identity } };
  }
  const published = await publishedProject(servers, connectionId, input, answered);
  // The project may be published anew before the next try: the job stays the same one.
  const pinned = record.inputDigest ? record : records.save({ ...record, inputDigest: published });
  const { model } = await managedPlace(servers, connectionId, input, answered);
  const place = { model, inputDigest: pinned.inputDigest, profile: RUN_LIMITS };
  return { record: pinned, creation: { ...job, ...place, ...identity } };
}

function isOurs(job: ServerJob, { id, ownershipGeneration }: OpenHandoff): boolean {
  return job.handoffId === id && job.ownershipGeneration === ownershipGeneration;
}

/** The job as it is once the server owns it. */
function activated(before: ServerJob, job: ServerJob): ServerJob {
  const isSame =
    job.id === before.id &&
    job.handoffId === before.handoffId &&
    job.ownershipGeneration === before.ownershipGeneration;
  if (!isSame) throw new VerdalError('remote-schedule-owner-mismatch');
  if (job.ownership !== 'server' || job.revision <= before.revision) {
    throw new VerdalError('remote-schedule-activation-unconfirmed');
  }
  return job;
}
