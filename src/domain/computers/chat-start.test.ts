import { expect, test } from 'vitest';
import { hostSupportsChatStart } from './chat-start.ts';

test.each([
  ['0.1.74', false],
  ['0.1.10-beta', false],
  ['0.1.75', true],
  ['v0.2.0', true],
  ['1.0.0', true],
  ['0.1.3-12-gab12cd-dirty', true],
  ['0.1.3-dev+7', true],
  ['nightly', true],
])('whether version %s starts a chat in one step: %s', (version, isAble) => {
  expect(hostSupportsChatStart(version)).toBe(isAble);
});
