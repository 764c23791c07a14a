import { expect, test } from 'vitest';
import { execCollect } from './child-process.ts';
import { isMissingTool, parseVersion, versionAtLeast } from './tool-probes.ts';

test.each([
  ['bubblewrap 0.8.0', true],
  ['0.10', true],
  ['v0.7.9', false],
  ['1.0.0', true],
  ['unknown', false],
])('%s is at least 0.8.0: %s', (text, expected) => {
  expect(versionAtLeast(parseVersion(text), [0, 8, 0])).toBe(expected);
});

test('a missing program is told from one that fails', async () => {
  expect(isMissingTool(await execCollect(['no-such-program']))).toBe(true);
  expect(isMissingTool(await execCollect(['sh', '-c', 'echo not found >&2; exit 1']))).toBe(false);
});
