import { expect, test } from 'vitest';
import { flattenRootChanges } from './root-changes.ts';

test('with several roots each changed file names its own', () => {
  const root = (name: string, truncated: boolean) => ({
    name,
    folder: `/${name}`,
    changes: { changes: [{ path: 'x', additions: 2, deletions: 1 }], truncated },
  });
  expect(flattenRootChanges([root('a', false), root('b', true)])).toMatchObject({
    files: [{ label: 'a/x', folder: '/a' }, { label: 'b/x' }],
    additions: 4,
    deletions: 2,
    truncated: true,
  });
  expect(flattenRootChanges([root('a', false)])?.files[0]?.label).toBe('x');
  expect(flattenRootChanges([])).toBeNull();
});
