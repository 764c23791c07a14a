import { expect, test } from 'vitest';
import { imageMimeOf } from './image-type.ts';

test.each([
  ['89504e470d0a1a0a', 'image/png'],
  ['89504e470a1a0a00', null],
  ['ffd8ffe0', 'image/jpeg'],
  ['474946383961', 'image/gif'],
  ['524946460a0d0000574542505650', 'image/webp'],
  ['524946460a0d0000574542', null],
  ['', null],
])('an image is known by its first bytes: %s', (bytes, type) => {
  expect(imageMimeOf(Buffer.from(bytes, 'hex'))).toBe(type);
});
