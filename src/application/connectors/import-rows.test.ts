import { expect, test } from 'vitest';
import type { ConnectorImportItem } from '../../domain/connectors/connector-imports.ts';
import type { ConnectorEntry } from '../../domain/settings/settings-document.ts';
import { makeTranslator } from '../texts/translator.ts';
import { importSourceRows, newConnectorSlots } from './import-rows.ts';

const ADDRESS = 'https://tools.example.org/mcp';
const CONNECTORS: readonly ConnectorEntry[] = [
  {
    id: 'linear',
    catalogId: 'linear',
    name: 'Linear',
    url: 'https://mcp.linear.app/mcp',
    auth: 'oauth',
    enabled: true,
    status: 'connected',
  },
  { id: 'custom_1', name: 'Tools', url: ADDRESS, auth: 'none', enabled: true, status: 'unknown' },
];

const item = (facts: Partial<ConnectorImportItem>): ConnectorImportItem => ({
  key: 'codex:x',
  source: 'codex',
  name: 'x',
  kind: 'unsupported',
  ...facts,
});

test.each<[string, Partial<ConnectorImportItem>, string, string | undefined]>([
  [
    'connected already',
    { kind: 'catalog', catalogId: 'linear' },
    'Linear (x)',
    'Already connected',
  ],
  ['at a known address', { kind: 'url', url: ADDRESS }, 'x', 'Already connected'],
  [
    'without its key',
    { kind: 'catalog', catalogId: 'github', hasKey: false },
    'GitHub (x)',
    'No key found',
  ],
  [
    'whose key may be missing',
    { kind: 'catalog', catalogId: 'anysearch', hasKey: false },
    'AnySearch (x)',
    undefined,
  ],
  ['with a variable missing', { problem: 'env' }, 'x', 'An environment variable'],
])('says of a server %s whether it can be picked', (_, facts, title, blocked) => {
  const { rows } = importSourceRows(
    { sources: [], items: [item(facts)] },
    CONNECTORS,
    makeTranslator('en'),
  );
  expect(rows[0]?.title).toBe(title);
  if (blocked) expect(rows[0]?.blocked).toContain(blocked);
  else expect(rows[0]?.blocked).toBeUndefined();
});

test('counts only what the list would grow by', () => {
  const items = [
    item({ kind: 'catalog', catalogId: 'linear' }),
    item({ kind: 'catalog', catalogId: 'github' }),
    item({ kind: 'catalog', catalogId: 'github' }),
    item({ kind: 'hosted', connectorId: 'imported_1' }),
    item({ kind: 'url', url: ADDRESS }),
  ];
  expect(newConnectorSlots(items, CONNECTORS)).toBe(2);
});
