import { expect, test } from 'vitest';
import { assessHardware, type HardwareProbe } from './assess-hardware.ts';
import { type ProbedSystem, probeHardware } from './probe-hardware.ts';

const GIB = 2 ** 30;

test.each<[string, Partial<HardwareProbe>, number | null, string[]]>([
  ['a common computer', {}, 0.5, []],
  ['memory that the system keeps a part of', { memoryBytes: 7.6 * GIB }, null, []],
  [
    'an old and small one',
    { memoryBytes: 7.4 * GIB, cores: 2, avx2: false },
    0.501,
    ['memory', 'cores', 'avx2', 'speed'],
  ],
  ['a processor that tells nothing', { avx2: null }, null, []],
  ['a small one of Apple', { appleSilicon: true, cores: 2, memoryBytes: 4 * GIB }, null, []],
])('judges %s', (_, change, rtf, reasons) => {
  const probe = { memoryBytes: 16 * GIB, cores: 8, arch: 'x64', appleSilicon: false, avx2: true };
  const verdict = assessHardware({ ...probe, ...change }, rtf);
  expect(verdict).toMatchObject({ reasons, level: reasons.length > 0 ? 'weak' : 'ok', rtf });
});

const threads = (pairs: readonly (readonly [number, number])[]) =>
  pairs
    .map(([chip, core]) => `physical id\t: ${chip}\ncore id\t\t: ${core}\nflags\t\t: fpu avx2`)
    .join('\n\n');

test.each<[string, Partial<ProbedSystem>, Partial<HardwareProbe>]>([
  [
    'threads that share cores',
    {
      readText: async () =>
        threads([
          [0, 0],
          [0, 1],
          [0, 0],
          [0, 1],
        ]),
    },
    { cores: 2, avx2: true },
  ],
  [
    'two processors',
    {
      readText: async () =>
        threads([
          [0, 0],
          [0, 1],
          [1, 0],
          [1, 1],
        ]),
    },
    { cores: 4 },
  ],
  [
    'a system that lists no cores',
    { arch: 'arm64', readText: async () => 'processor : 0' },
    { cores: 3, avx2: null },
  ],
  [
    'a file that is missing',
    { readText: () => Promise.reject(new Error('ENOENT')) },
    { cores: 3, avx2: null },
  ],
  [
    'a translated build on a Mac',
    { platform: 'darwin', run: async (_, args) => (args[1] === 'hw.physicalcpu' ? '8\n' : '1\n') },
    { cores: 8, appleSilicon: true, avx2: null },
  ],
  [
    'a Windows that answers',
    {
      platform: 'win32',
      run: async (_, args) => (args[3]?.includes('Win32_Processor') ? '4\r\n' : 'False\r\n'),
    },
    { cores: 4, avx2: false },
  ],
])('finds out the strength of %s', async (_, change, found) => {
  const system: ProbedSystem = {
    platform: 'linux',
    arch: 'x64',
    processors: 6,
    memoryBytes: GIB,
    run: () => Promise.reject(new Error('no such program')),
    readText: () => Promise.reject(new Error('no such file')),
  };
  expect(await probeHardware({ ...system, ...change })).toMatchObject(found);
});
