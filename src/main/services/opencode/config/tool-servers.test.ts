import { expect, test } from 'vitest';
import type { ConnectorEntry } from '../../../../domain/settings/settings-document.ts';
import { buildConfig } from './build-config.ts';
import { catalogLocalMcp } from './catalogue-connectors.ts';
import { configInput, SETTINGS } from './fixtures/config-input.ts';

const CONNECTOR: ConnectorEntry = {
  id: 'direct',
  name: 'Connector',
  url: 'https://tools.example.org/mcp',
  auth: 'none',
  enabled: true,
  status: 'unknown',
};
const CONNECTORS: readonly ConnectorEntry[] = [
  CONNECTOR,
  { ...CONNECTOR, id: 'no web address', url: 'file:///etc/passwd' },
  { ...CONNECTOR, id: 'my.own', hosted: 'command' },
  { ...CONNECTOR, id: 'without token', hosted: 'http' },
  { ...CONNECTOR, id: 'files', catalogId: 'filesystem' },
  { ...CONNECTOR, id: 'notes', catalogId: 'memory' },
  { ...CONNECTOR, id: 'off', enabled: false },
];
const connectors = CONNECTORS.map(({ id }) => id);
const settings = { ...SETTINGS, tools: { ...SETTINGS.tools, connectors } };
const BRIDGE = { url: 'http://127.0.0.1:3130', token: 'bridge token' };

test('the engine reaches what it may: the application, its gateway, and plain addresses', () => {
  const { mcp, permission } = buildConfig(
    configInput({
      settings,
      connectors: [...CONNECTORS, { ...CONNECTOR, id: 'not selected' }],
      hostBridge: BRIDGE,
      connectorGateway: { url: BRIDGE.url, tokens: { 'my.own': 'own token' } },
    }),
  );
  const ours = { type: 'remote', enabled: true, oauth: false };
  expect(mcp).toEqual({
    host: {
      ...ours,
      url: `${BRIDGE.url}/mcp`,
      headers: { Authorization: 'Bearer bridge token' },
      timeout: 660_000,
    },
    connector_direct: { type: 'remote', url: CONNECTOR.url, enabled: true, timeout: 15_000 },
    connector_my_own: {
      ...ours,
      url: `${BRIDGE.url}/connectors/my.own`,
      headers: { Authorization: 'Bearer own token' },
      timeout: 180_000,
    },
  });
  // The last match decides, so the exception has to follow the rule.
  const rules = Object.entries(permission).filter(([key]) => key.startsWith('connector_'));
  expect(rules).toEqual([
    ['connector_*', 'ask'],
    ['connector_my_own_*', 'allow'],
  ]);
});

test('connectors of the catalogue start as commands, with the folders that they may use', () => {
  const specs = (guest: boolean) =>
    catalogLocalMcp(CONNECTORS, settings, guest, 'C:\\work', ['D:\\docs', 'C:\\work']);
  const memory = { environment: { MEMORY_FILE_PATH: 'C:/work/.tarn-mcp-memory.jsonl' } };
  expect(specs(true)).toEqual([
    { id: 'connector_files', command: ['mcp-server-filesystem', 'C:\\work', 'D:\\docs'] },
    { id: 'connector_notes', command: ['mcp-server-memory'], ...memory },
  ]);
  expect(specs(false)[0]?.command).toEqual([
    'npx',
    '--yes',
    expect.stringContaining('server-filesystem@'),
    'C:\\work',
    'D:\\docs',
  ]);
});

test('only without live settings are tools taken from the engine', () => {
  const tools = { ...settings.tools, browser: false, terminal: false };
  const restricted = { ...settings, tools, network: { mode: 'off', allowlist: [] } } as const;
  const switches = (liveSettings: boolean) =>
    buildConfig(configInput({ settings: restricted, liveSettings })).tools;
  expect(switches(true)).toEqual({ webfetch: true });
  expect(switches(false)).toMatchObject({
    webfetch: false,
    host_preview_open: false,
    host_browser_show: false,
    host_terminal_run: false,
  });
  expect(switches(false)).not.toHaveProperty('host_click');
});
