/** How a Linux guest is doing, asked with one command. */
import type { SandboxState } from '../../../domain/sandbox/sandbox-state.ts';
import { cutText } from '../../../shared/plain-text.ts';
import type { ExecResult } from './sandbox-driver.ts';

const COMPLAINT_MAX = 200;

/** Prints the memory and what is free of it in kB, the disk and its use in MB, the cores and the load. */
export const HEALTH_SCRIPT = [
  `awk '/^MemTotal:/{t=$2} /^MemAvailable:/{a=$2} END{print t, a}' /proc/meminfo`,
  `df -Pm / | awk 'NR==2{print $2, $3}'`,
  'nproc',
  `cut -d' ' -f1 /proc/loadavg`,
].join('; ');

export function parseHealth(
  { code, stdout, stderr }: Pick<ExecResult, 'code' | 'stdout' | 'stderr'>,
  startedAt: number,
): SandboxState {
  if (code !== 0) {
    const complaint = cutText(stderr.trim() || stdout.trim(), COMPLAINT_MAX);
    return { kind: 'crashed', message: complaint || 'sandbox not responding' };
  }
  const fields = stdout.trim().split(/\s+/).map(positiveOr0);
  const [totalKb = 0, availableKb = 0, disk = 0, used = 0, processors = 0, load = 0] = fields;
  const memoryTotalMb = Math.round(totalKb / 1024);
  const diskTotalMb = Math.round(disk);
  const cores = Math.round(processors);
  return {
    kind: 'ready',
    uptimeSec: Math.trunc((Date.now() - startedAt) / 1000),
    cpu: Math.min(100, Math.round((load / Math.max(1, cores)) * 100)),
    memoryMb: Math.max(0, Math.round((totalKb - availableKb) / 1024)),
    diskMb: Math.round(used),
    ...(cores && { cores }),
    ...(memoryTotalMb && { memoryTotalMb }),
    ...(diskTotalMb && { diskTotalMb }),
  };
}

function positiveOr0(field: string): number {
  const value = Number(field);
  return Number.isFinite(value) && value > 0 ? value : 0;
}
