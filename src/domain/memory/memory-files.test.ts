import { expect, test } from 'vitest';
import { isMemoryDirectory } from './memory-files.ts';

test.each([
  ['memory', true],
  [`project-memory\\${'0f'.repeat(32)}`, true],
  [`project-memory/${'0F'.repeat(32)}`, false],
  [`project-memory/${'0f'.repeat(32)}/..`, false],
  ['memory/x', false],
  ['project-memory', false],
])('%s holds memory: %s', (path, holds) => {
  expect(isMemoryDirectory(path)).toBe(holds);
});
