/** Asks the system how strong this computer is. */
import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { availableParallelism, totalmem } from 'node:os';
import { promisify } from 'node:util';
import type { HardwareProbe } from './assess-hardware.ts';

const COMMAND_TIMEOUT_MS = 10_000;
const WINDOWS_CORES =
  '(Get-CimInstance Win32_Processor | Measure-Object -Property NumberOfCores -Sum).Sum';
/** Asks the system itself: Windows lists the features of a processor nowhere else. */
const WINDOWS_AVX2 = `Add-Type -MemberDefinition '[DllImport("kernel32.dll")] public static extern bool IsProcessorFeaturePresent(uint f);' -Name K -Namespace TarnCpu; [TarnCpu.K]::IsProcessorFeaturePresent(40)`;

type Found = Pick<HardwareProbe, 'cores' | 'appleSilicon' | 'avx2'>;

export interface ProbedSystem {
  readonly platform: NodeJS.Platform;
  readonly arch: string;
  readonly processors: number;
  readonly memoryBytes: number;
  /** Gives what the command writes. */
  readonly run: (program: string, args: readonly string[]) => Promise<string>;
  readonly readText: (file: string) => Promise<string>;
}

const thisSystem = (): ProbedSystem => ({
  platform: process.platform,
  arch: process.arch,
  processors: availableParallelism(),
  memoryBytes: totalmem(),
  async run(program, args) {
    const options = { timeout: COMMAND_TIMEOUT_MS, windowsHide: true };
    return (await promisify(execFile)(program, args, options)).stdout;
  },
  readText: file => readFile(file, 'utf8'),
});

/** Never fails: what can't be found out is guessed, or unknown. */
export async function probeHardware(system = thisSystem()): Promise<HardwareProbe> {
  const { platform, arch, processors, memoryBytes } = system;
  const probes: Partial<Record<NodeJS.Platform, (system: ProbedSystem) => Promise<Found>>> = {
    darwin: probeMac,
    linux: probeLinux,
    win32: probeWindows,
  };
  const nothing: Found = { cores: 0, appleSilicon: false, avx2: null };
  const found = (await probes[platform]?.(system).catch(() => nothing)) ?? nothing;
  // Most processors run two threads on each core.
  const cores = found.cores || Math.max(1, Math.round(processors / 2));
  return { ...found, memoryBytes, arch, cores };
}

/** Counts a core once for all of its threads, and apart for each processor. */
function linuxPhysicalCores(cpuinfo: string): number {
  const numberOf = (block: string, name: string) =>
    new RegExp(`^${name}\\s*:\\s*(\\d+)`, 'm').exec(block)?.[1];
  const cores = new Set<string>();
  for (const block of cpuinfo.split(/\n\s*\n/)) {
    const core = numberOf(block, 'core id');
    if (core !== undefined) cores.add(`${numberOf(block, 'physical id') ?? 0}:${core}`);
  }
  return cores.size;
}

async function probeLinux({ arch, readText }: ProbedSystem): Promise<Found> {
  const cpuinfo = await readText('/proc/cpuinfo');
  const flags = /^flags\s*:(.*)$/m.exec(cpuinfo)?.[1];
  const avx2 = arch === 'x64' && flags !== undefined ? flags.split(/\s+/).includes('avx2') : null;
  return { cores: linuxPhysicalCores(cpuinfo), appleSilicon: false, avx2 };
}

async function probeMac({ arch, run }: ProbedSystem): Promise<Found> {
  const sysctl = (name: string) => run('sysctl', ['-n', name]).catch(() => null);
  const cores = countIn(await sysctl('hw.physicalcpu'));
  // A build for Intel may run translated.
  const appleSilicon = arch === 'arm64' || (await sysctl('sysctl.proc_translated'))?.trim() === '1';
  if (appleSilicon || arch !== 'x64') return { cores, appleSilicon, avx2: null };
  const features = await sysctl('machdep.cpu.leaf7_features');
  return { cores, appleSilicon, avx2: features === null ? null : /\bAVX2\b/.test(features) };
}

async function probeWindows({ arch, run }: ProbedSystem): Promise<Found> {
  const ask = (command: string) =>
    run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', command]).catch(() => '');
  const cores = countIn(await ask(WINDOWS_CORES));
  const answer = arch === 'x64' ? await ask(WINDOWS_AVX2) : '';
  const avx2 = /true/i.test(answer) || (/false/i.test(answer) ? false : null);
  return { cores, appleSilicon: false, avx2 };
}

function countIn(text: string | null): number {
  const count = Number(text?.trim());
  return Number.isInteger(count) && count > 0 ? count : 0;
}
