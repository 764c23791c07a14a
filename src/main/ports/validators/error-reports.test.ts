import { expect, test } from 'vitest';
import { rendererErrorReport } from './error-reports.ts';

const report = { kind: 'error', name: 'TypeError', message: 'x is undefined', stack: '' };

test('takes a report with or without its components', () => {
  const drawn = { ...report, kind: 'react', componentStack: 'at App' };
  expect(rendererErrorReport(report)).toStrictEqual(report);
  expect(rendererErrorReport(drawn)).toStrictEqual(drawn);
});

test.each([
  undefined,
  { ...report, kind: 'crash' },
  { ...report, user: 'me' },
  { ...report, stack: undefined },
  { ...report, name: 'a'.repeat(201) },
])('drops a report of another form: %#', value => {
  expect(rendererErrorReport(value)).toBeNull();
});
