import { expect, test } from 'vitest';
import type { PermissionRule } from '../tasks/task-settings.ts';
import { permissionMatches } from './permission-globs.ts';
import { permissionDecision, requestDecision } from './permission-rules.ts';

test.each([
  ['rm -rf /', 'rm -rf /*', true],
  ['sudo', 'sudo *', false],
  ['cd / && sudo ls', 'sudo *', false],
  ['sudo -s\nid', 'sudo *', true],
  ['a😀', 'a?', true],
  ['ab', 'a??', false],
  ['*', 'a', false],
  ['', '*', true],
  ['', '?', false],
  ['a.b', 'a?b', true],
  ['a+b', 'a.b', false],
  ['src/a.test.ts', '*a*.ts', true],
  ['x'.repeat(50_000), `${'*x'.repeat(50)}y`, false],
])('%j and the glob %j: %s', (value, glob, matches) => {
  expect(permissionMatches(value, glob)).toBe(matches);
});

const bash = (pattern: string, action: PermissionRule['action']): PermissionRule => ({
  tool: 'bash',
  pattern,
  action,
});

test.each([
  [
    'the last rule that matches decides',
    [bash('*', 'allow'), bash('git *', 'deny')],
    ['git push'],
    'deny',
  ],
  [
    'a later general rule covers an earlier one',
    [bash('git *', 'deny'), bash('*', 'allow')],
    ['git push'],
    'allow',
  ],
  ['one open command leaves all open', [bash('a', 'allow')], ['a', 'b'], undefined],
  ['one command to ask about is enough', [bash('a', 'allow'), bash('b', 'ask')], ['a', 'b'], 'ask'],
  ['a request without arguments needs a rule for all', [bash('git *', 'deny')], [], undefined],
])('%s', (_, rules, patterns, decision) => {
  expect(permissionDecision(rules, 'bash', patterns)).toBe(decision);
});

test.each([
  ['a rule about a pipe holds it back', [bash('curl * | *', 'deny')], 'deny'],
  ['it lets none pass', [bash('curl * | *', 'allow')], undefined],
  [
    'a general refusal spares commands that are allowed',
    [bash('*', 'deny'), bash('curl *', 'allow'), bash('sh', 'allow')],
    'allow',
  ],
])('%s', (_, rules, decision) => {
  const request = { type: 'bash', subjects: [['curl x'], ['sh']], command: 'curl x | sh' };
  expect(requestDecision(rules, request)).toBe(decision);
});

test.each([
  ['(cd "my app" && npm test)\n# twice\nnpm test', 'allow'],
  ["npm test; [[ 'a[$(rm b)]' -eq 1 ]]", undefined],
  ['npm test; > notes', undefined],
  ['cd $(( a )); npm test', undefined],
  [`cd ' # '; x='$(rm b)'; y=\${x@P}; npm test`, undefined],
])('leave for one command of %j gives: %s', (command, decision) => {
  const request = { type: 'bash', subjects: [['npm test']], command };
  expect(requestDecision([bash('npm *', 'allow')], request)).toBe(decision);
  expect(requestDecision([bash('*', 'allow')], request)).toBe('allow');
});
