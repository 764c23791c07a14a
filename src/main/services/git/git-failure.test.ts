import { expect, test } from 'vitest';
import { gitFailure, type RemoteVerb } from './git-failure.ts';

test.each<[code: string, verb: RemoteVerb, stderr: string]>([
  ['pull-diverged', 'pull', 'fatal: Not possible to fast-forward, aborting.'],
  [
    'pull-local-changes',
    'pull',
    'error: Your local changes to the following files would be overwritten by merge:\n\ta',
  ],
  ['pull-remote-branch-missing', 'pull', "fatal: couldn't find remote ref refs/heads/gone"],
  ['push-non-fast-forward', 'push', '!\trefs/heads/a:refs/heads/a\t[rejected] (fetch first)'],
  [
    'git-remote-protected-branch',
    'push',
    '!\ta:a\t[remote rejected] (protected branch hook declined)',
  ],
  ['git-remote-rejected', 'push', '!\ta:a\t[remote rejected] (pre-receive hook declined)'],
  ['git-remote-authentication', 'push', "fatal: Authentication failed for 'https://git.test/'"],
  ['git-remote-authentication', 'pull', 'git@git.test: Permission denied (publickey).'],
  ['git-remote-access-denied', 'push', 'remote: Permission to ada/notes.git denied to bob.'],
  ['git-remote-access-denied', 'push', 'The requested URL returned error: 403 Forbidden'],
  ['git-push-failed', 'push', 'The requested URL returned error: 4030'],
  ['git-remote-not-found', 'pull', "fatal: repository 'https://git.test/a/' not found"],
  ['git-remote-certificate', 'push', 'Host key verification failed.'],
  ['git-remote-unreachable', 'pull', "fatal: unable to access 'x': Could not resolve host: x"],
  ['git-pull-failed', 'pull', ''],
])('says "%s" when a %s ends with %j', (code, verb, stderr) => {
  expect(gitFailure(verb, { stdout: '', stderr }).code).toBe(code);
});
