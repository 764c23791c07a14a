import { expect, test } from 'vitest';
import { composerKeyAction, type KeyFacts } from './composer-keys.ts';

const PLAIN = {
  shiftKey: false,
  ctrlKey: false,
  altKey: false,
  metaKey: false,
  isComposing: false,
};

test.each<[string, Partial<KeyFacts>, unknown]>([
  ['Enter', {}, { kind: 'send', now: false }],
  ['Enter', { ctrlKey: true }, { kind: 'send', now: true }],
  ['Enter', { metaKey: true }, { kind: 'send', now: true }],
  ['Enter', { shiftKey: true }, null],
  ['Enter', { isComposing: true }, null],
  ['ArrowUp', { altKey: true }, null],
  ['ArrowUp', { shiftKey: true }, null],
  ['ArrowDown', { isComposing: true }, null],
  ['Tab', {}, null],
  ['Tab', { shiftKey: true, ctrlKey: true }, null],
])('%s with %j means %j', (key, held, action) => {
  expect(composerKeyAction({ ...PLAIN, key, ...held })).toEqual(action);
});
