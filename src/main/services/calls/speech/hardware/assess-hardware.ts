import type { HardwareReason, HardwareVerdict } from '../../../../../domain/calls/local-engine.ts';

const MIN_CORES = 4;
const MIN_MEMORY_GB = 8;
/** Slower than this, a call takes longer than people wait for it. */
const MAX_RTF = 0.5;
const GIB = 2 ** 30;

export interface HardwareProbe {
  readonly memoryBytes: number;
  readonly cores: number;
  readonly arch: string;
  readonly appleSilicon: boolean;
  /** Null where it can't be told, or doesn't matter. */
  readonly avx2: boolean | null;
}

/** `rtf`: the measured seconds of work for each second of sound. */
export function assessHardware(probe: HardwareProbe, rtf: number | null): HardwareVerdict {
  const { memoryBytes, cores, arch, appleSilicon, avx2 } = probe;
  const isIntel = arch === 'x64' || arch === 'ia32';
  const weaknesses: Readonly<Record<HardwareReason, boolean>> = {
    // Some of it is taken before the system counts.
    memory: !appleSilicon && Math.round(memoryBytes / GIB) < MIN_MEMORY_GB,
    cores: !appleSilicon && cores < MIN_CORES,
    avx2: !appleSilicon && isIntel && avx2 === false,
    speed: rtf !== null && rtf > MAX_RTF,
  };
  const order: readonly HardwareReason[] = ['memory', 'cores', 'avx2', 'speed'];
  const reasons = order.filter(reason => weaknesses[reason]);
  return {
    level: reasons.length > 0 ? 'weak' : 'ok',
    reasons,
    memoryGb: Math.round((memoryBytes / GIB) * 10) / 10,
    cores,
    arch,
    appleSilicon,
    avx2,
    rtf,
  };
}
