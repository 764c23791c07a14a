import { hash } from 'node:crypto';
import { expect, test } from 'vitest';
import { localDigest } from './skill-versions.ts';

test('the same files have the same digest everywhere', () => {
  const sha256 = hash('sha256', 'abc');
  expect(localDigest('x', [{ path: 'SKILL.md', bytes: 3, sha256 }])).toBe(
    '5bb136cafabb2850c008ab63246ea988bc7c4cdd2be5f5143a17f819078941c7',
  );
});
