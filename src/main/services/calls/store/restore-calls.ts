/** Reads the stored calls, and takes up what a crash or a forced end has left unfinished. */
import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { type CallDigestState, shownDigest } from '../../../../domain/calls/call-digest.ts';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import { storedCallSchema } from '../../../../domain/calls/call-record-schema.ts';
import { writeFileAtomicSync } from '../../../../shared/node/atomic-write.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { repairWav } from '../audio/call-wav.ts';
import { AUDIO_FILE, CALL_FILE, type CallFolders } from './call-folders.ts';
import { NO_REMOTE_JOB, type RemoteJob, remoteJobFields, remoteJobIn } from './remote-job.ts';

/** A shorter recording is deleted when it ends. */
export const MIN_RECORDING_SECONDS = 1;

interface StoredCall {
  readonly call: CallRecord;
  readonly job: RemoteJob | null;
}

export async function* restoreCalls(
  folders: CallFolders,
  log: (line: string) => void,
): AsyncGenerator<StoredCall> {
  for (const id of await folders.list()) {
    if (await folders.finishRemoval(id)) continue;
    const stored = await readCall(folders, id).catch(error => {
      log(`transcription: unreadable call ${id}: ${messageOf(error)}`);
      return null;
    });
    if (!stored) continue;
    await folders.removeLeftovers(id);
    const { call: last, job } = stored;
    const call = last.status === 'recording' ? await recover(last, folders, log) : last;
    if (call) yield { call: resumed(call), job };
  }
}

export function writeCall(
  folders: CallFolders,
  call: CallRecord,
  job: RemoteJob = NO_REMOTE_JOB,
): void {
  const file = folders.fileOf(call.id, CALL_FILE);
  const text = JSON.stringify({ ...call, ...remoteJobFields(job) });
  writeFileAtomicSync(file, text, { syncDirectory: false });
}

/** As it was last written. */
export function readCallNow(folders: CallFolders, id: string): CallRecord {
  return parseCall(readFileSync(folders.fileOf(id, CALL_FILE), 'utf8'), id).call;
}

function parseCall(text: string, id: string): StoredCall {
  const { success, data } = storedCallSchema.safeParse(jsonOf(text));
  if (!success) throw new Error('invalid call record');
  if (data.id !== id) throw new Error('mismatched id');
  const { remoteJobId: _job, remoteAttempt: _attempt, ...call } = data;
  return { call, job: remoteJobIn(data) };
}

/** The parser's complaint quotes what was said, which belongs into no log. */
function jsonOf(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error('not JSON');
  }
}

async function readCall(folders: CallFolders, id: string): Promise<StoredCall> {
  return parseCall(await readFile(folders.fileOf(id, CALL_FILE), 'utf8'), id);
}

/** The application ended in mid-recording: what was heard until then becomes the call. */
async function recover(
  call: CallRecord,
  folders: CallFolders,
  log: (line: string) => void,
): Promise<CallRecord | null> {
  const failed = (error: unknown) =>
    log(`transcription: recover call ${call.id}: ${messageOf(error)}`);
  try {
    const seconds = await repairWav(folders.fileOf(call.id, AUDIO_FILE));
    if (seconds === null || seconds < MIN_RECORDING_SECONDS) {
      await folders.remove(call.id);
      return null;
    }
    const durationSec = Math.round(seconds);
    log(`transcription: recovered a recording cut short (${durationSec} s)`);
    const queued: CallRecord = { ...call, status: 'queued', durationSec };
    try {
      writeCall(folders, queued);
    } catch (error) {
      failed(error);
    }
    return queued;
  } catch (error) {
    failed(error);
    return null;
  }
}

/** What was under way begins anew; a ready call's summary is asked for again by its service. */
function resumed(call: CallRecord): CallRecord {
  const { status, digest } = call;
  return {
    ...call,
    ...(status === 'transcribing' && { status: 'queued', stage: null, progress: null }),
    ...(digest?.status === 'generating' && status !== 'ready' && { digest: settled(digest) }),
  };
}

function settled(digest: CallDigestState): CallDigestState {
  return shownDigest(digest) ?? { status: 'none' };
}
