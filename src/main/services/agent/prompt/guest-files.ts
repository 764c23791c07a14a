/** Writes files where only the guests of an environment see them. */
import { finished } from 'node:stream/promises';
import type { ChildHandle, SandboxDriver } from '../../sandbox/sandbox-driver.ts';

const GUEST_FILE_COPY_TIMEOUT_MS = 120_000;
/** For making and clearing folders. */
export const GUEST_FOLDER_COMMAND_TIMEOUT_MS = 30_000;
const COMPLAINT_KEPT = 2000;
const COMPLAINT_TOLD = 300;

const COPY_INPUT = 'mkdir -p "$(dirname "$1")" && cat > "$1"';

/** Folders on the way to the path are made. */
export async function copyThroughStdin(
  driver: Pick<SandboxDriver, 'spawn'>,
  guestPath: string,
  data: Uint8Array,
  timeoutMs = GUEST_FILE_COPY_TIMEOUT_MS,
): Promise<void> {
  const copy = await driver.spawn({
    command: ['sh', '-c', COPY_INPUT, 'sh', guestPath],
    stdin: 'pipe',
  });
  copy.stdout.resume();
  let complaint = '';
  copy.stderr.on('data', chunk => {
    if (complaint.length < COMPLAINT_KEPT) complaint += chunk;
  });
  const late = Promise.withResolvers<never>();
  const timer = setTimeout(
    () => late.reject(new Error('copy into the sandbox timed out')),
    timeoutMs,
  );
  try {
    // A program that fails closes its input first: why it did so is known at its end.
    const [status, unwritten] = await Promise.race([
      Promise.all([copy.exited, writeAll(copy, data)]),
      late.promise,
    ]);
    if (status !== 0) {
      const told = complaint.trim().slice(0, COMPLAINT_TOLD) || 'no output';
      throw new Error(`copy into the sandbox failed (exit ${status}): ${told}`);
    }
    if (unwritten) throw unwritten;
  } catch (error) {
    await copy.kill().catch(() => {});
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

/** Gives what went wrong, if anything. */
async function writeAll({ stdin }: ChildHandle, data: Uint8Array): Promise<unknown> {
  if (!stdin) throw new Error('copy into the sandbox has no input stream');
  stdin.end(data);
  return finished(stdin, { readable: false }).then(
    () => null,
    error => error,
  );
}
