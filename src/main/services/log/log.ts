/** The one log of this computer. Its lines are masked, written in order and never block or fail. */
import { appendFile, rename, stat } from 'node:fs/promises';
import { redactSecrets } from './secrets.ts';

const LOG_BATCH_BYTES = 64 * 1024;
const LOG_ROTATE_BYTES = 5 * 1024 * 1024;

/** Lines that reach their file in one write. */
interface Batch {
  readonly file: string;
  readonly lines: string[];
  bytes: number;
}

let logFile: string | undefined;
let echo = true;
/** The batch that further lines may still join. */
let pending: Batch | undefined;
let written: Promise<void> = Promise.resolve();

/** Writes one line; by custom it begins with its area: "grants: …". */
export function log(text: string): void {
  const line = `${new Date().toISOString()} ${redactSecrets(text)}`;
  if (echo) console.log(`[verdal] ${line}`);
  if (logFile === undefined) return;
  const bytes = Buffer.byteLength(line) + 1;
  if (pending && pending.bytes + bytes <= LOG_BATCH_BYTES) {
    pending.lines.push(line);
    pending.bytes += bytes;
    return;
  }
  const batch: Batch = { file: logFile, lines: [line], bytes };
  pending = batch;
  written = written.then(() => write(batch));
}

/** Lines from now on go to this file; earlier ones still reach theirs. */
export function setLogFile(path: string): void {
  logFile = path;
  if (pending && pending.file !== path) pending = undefined;
}

/** Whether lines also appear on the standard output. */
export function setLogConsole(on: boolean): void {
  echo = on;
}

/** Settles when every line logged so far has been written. */
export function logFlushed(): Promise<void> {
  return written;
}

async function write(batch: Batch): Promise<void> {
  if (pending === batch) pending = undefined;
  try {
    await rotate(batch.file);
    await appendFile(batch.file, `${batch.lines.join('\n')}\n`, { mode: 0o600 });
  } catch {
    // There is no place left to tell it; the next batch tries again.
  }
}

async function rotate(file: string): Promise<void> {
  const size = await stat(file).then(
    stats => stats.size,
    () => 0,
  );
  if (size > LOG_ROTATE_BYTES) await rename(file, `${file}.1`).catch(() => {});
}
