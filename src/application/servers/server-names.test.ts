import { expect, test } from 'vitest';
import { server } from '../../../test/support/records/server.ts';
import { makeTranslator } from '../texts/translator.ts';
import { serverDisplayName } from './server-names.ts';

test.each([
  ['VPS Berlin', 'automatic', 'Server Berlin'],
  ['vps-2', 'automatic', 'Server-2'],
  ['VPSX', 'automatic', 'VPSX'],
  ['VPS Berlin', 'custom', 'VPS Berlin'],
] as const)('the name "%s" (%s) reads "%s"', (name, nameSource, shown) => {
  expect(serverDisplayName(makeTranslator('en'), server({ name, nameSource }))).toBe(shown);
});
