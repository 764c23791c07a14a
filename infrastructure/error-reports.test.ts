import { expect, test } from 'vitest';
import { errorReport } from './error-reports.ts';

test.each([
  [
    'an error without a name',
    Object.assign(new Error('no'), { name: '', stack: 7 }),
    'Error',
    'no',
  ],
  ['a text too long to send', 'x'.repeat(2500), 'Error', `${'x'.repeat(1999)}…`],
  ['nothing', null, 'Non-Error null', ''],
  ['a number', 7, 'Non-Error number', ''],
])('reports %s', (_, thrown, name, message) => {
  expect(errorReport('rejection', thrown, '')).toEqual({
    kind: 'rejection',
    name,
    message,
    stack: '',
  });
});
