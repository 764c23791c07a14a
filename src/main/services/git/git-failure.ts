/** Tells from git's own words why a push or a pull failed. */
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import type { GitRunResult } from './run-git.ts';

export type RemoteVerb = 'push' | 'pull';

type Rule = readonly [words: RegExp, code: string];

const PULL: readonly Rule[] = [
  [/not possible to fast-forward|diverging branches|non-fast-forward/i, 'pull-diverged'],
  [/would be overwritten by merge|commit your changes or stash them/i, 'pull-local-changes'],
  [/^fatal: couldn't find remote ref\b/im, 'pull-remote-branch-missing'],
];

const PUSH: readonly Rule[] = [
  [
    /^remote: .*\bprotected branch(?:es)?\b|\[remote rejected\] \(.*\bprotected branch(?:es)?\b/im,
    'git-remote-protected-branch',
  ],
  [/\[rejected\] \((?:non-fast-forward|fetch first)\)/i, 'push-non-fast-forward'],
];

const BOTH: readonly Rule[] = [
  [
    /^fatal: (?:authentication failed|could not read (?:username|password))|permission denied \((?:publickey|password|keyboard-interactive)|requested url returned error: 401\b/im,
    'git-remote-authentication',
  ],
  [
    /requested url returned error: 403\b|^remote: .*\b(?:write access|permission) .*denied\b/im,
    'git-remote-access-denied',
  ],
  [
    /^fatal: repository .* not found\.?$|^remote: repository not found\.?$|requested url returned error: 404\b/im,
    'git-remote-not-found',
  ],
  [
    /ssl certificate problem|certificate verify failed|server certificate verification failed|host key verification failed/i,
    'git-remote-certificate',
  ],
  [
    /could not resolve (?:host|proxy)|failed to connect|connection (?:timed out|refused|reset)|operation timed out/i,
    'git-remote-unreachable',
  ],
  [/\[remote rejected\]|pre-receive hook declined/i, 'git-remote-rejected'],
];

export function gitFailure(
  verb: RemoteVerb,
  { stdout, stderr }: Pick<GitRunResult, 'stdout' | 'stderr'>,
): VerdalError {
  const text = `${stderr}\n${stdout}`;
  const rules = [...(verb === 'pull' ? PULL : PUSH), ...BOTH];
  const code = rules.find(([words]) => words.test(text))?.[1] ?? `git-${verb}-failed`;
  return new VerdalError(code, undefined, { cause: new Error(text.trim()) });
}
