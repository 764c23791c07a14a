import { expect, test } from 'vitest';
import { projectDecisionScopes } from './decision-scopes.ts';

test('a project covers its folders and both names of its place on a server', () => {
  const project = {
    id: 'project_1',
    path: '/a',
    folders: [
      { path: '/a', mode: 'rw' },
      { path: '/b', mode: 'ro' },
    ],
    name: '',
    mode: 'rw',
    createdAt: 0,
    updatedAt: 0,
    remote: { connectionId: 'c', projectId: 'p', directory: '/srv' },
  } as const;
  expect([...projectDecisionScopes(project, 'project_1')]).toEqual([
    'project_1',
    '/a',
    '/b',
    'remote:c:project:p',
    'remote:c:/srv',
  ]);
  expect([...projectDecisionScopes(null, '/gone')]).toEqual(['/gone']);
});
