import { expect, test } from 'vitest';
import { execCollect } from './child-process.ts';
import { HEALTH_SCRIPT, parseHealth } from './guest-health.ts';

test('a Linux guest tells how it is doing', async () => {
  const health = parseHealth(await execCollect(['sh', '-c', HEALTH_SCRIPT]), Date.now() - 2500);
  expect(health).toMatchObject({ kind: 'ready', uptimeSec: 2, cores: expect.any(Number) });
  expect(health).toHaveProperty('memoryTotalMb');
  expect(health).toHaveProperty('diskTotalMb');
});

test.each([
  [
    'numbers',
    { code: 0, stdout: '8000000 4000000\n100 40\n4\n2.0\n', stderr: '' },
    { cpu: 50, memoryMb: 3906, memoryTotalMb: 7813, diskMb: 40, diskTotalMb: 100, cores: 4 },
  ],
  ['nothing', { code: 0, stdout: '', stderr: '' }, { cpu: 0, memoryMb: 0, diskMb: 0 }],
])('a guest that prints %s is ready', (_, result, expected) => {
  expect(parseHealth(result, Date.now())).toEqual({ kind: 'ready', uptimeSec: 0, ...expected });
});

test.each([
  [{ code: 1, stdout: 'out', stderr: ' broken ' }, 'broken'],
  [{ code: null, stdout: '', stderr: '' }, 'sandbox not responding'],
])('a guest that fails has crashed', (result, message) => {
  expect(parseHealth(result, Date.now())).toEqual({ kind: 'crashed', message });
});
