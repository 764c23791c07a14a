import { expect, test } from 'vitest';
import { makeTranslator } from '../texts/translator.ts';
import { serverDisplayName } from './server-names.ts';

const connection = {
  id: '1',
  address: 'https://server.example',
  kind: 'supervisor',
  status: 'connected',
  error: null,
} as const;

test.each([
  ['VPS Berlin', 'automatic', 'Server Berlin'],
  ['vps-2', 'automatic', 'Server-2'],
  ['VPSX', 'automatic', 'VPSX'],
  ['VPS Berlin', 'custom', 'VPS Berlin'],
] as const)('the name "%s" (%s) reads "%s"', (name, nameSource, shown) => {
  const server = { ...connection, name, nameSource };
  expect(serverDisplayName(makeTranslator('en'), server)).toBe(shown);
});
