import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../tasks/task-settings.ts';
import { KNOWN_LANGUAGE_SERVERS, serversForExtensions } from './known-language-servers.ts';
import {
  DEFAULT_LANGUAGE_TOOLS,
  heldBackServers,
  languageDownloadPolicy,
  languageToolsConfig,
  languageViews,
  NO_LANGUAGE_CONSENT,
} from './language-tools.ts';

const own = { id: 'gopls', command: ['my-gopls'], extensions: ['.go'] };
const { command: _, ...ownExtensions } = own;

test.each([
  ['all that the engine brings', {}, [], { lsp: true, formatter: false }],
  ['none at all', { lspEnabled: false, servers: [own] }, ['vue'], { lsp: false, formatter: false }],
  [
    'an own server in place of one that is held back',
    { servers: [own] },
    ['vue', 'gopls'],
    {
      lsp: { vue: { disabled: true }, gopls: { command: ['my-gopls'], extensions: ['.go'] } },
      formatter: false,
    },
  ],
  [
    'formatters with what they tell of themselves',
    { formattersEnabled: true, formatters: [{ id: 'a', extensions: [] }, ownExtensions] },
    [],
    {
      lsp: true,
      formatter: { a: { disabled: false }, gopls: { disabled: false, extensions: ['.go'] } },
    },
  ],
])('the engine gets %s', (_, tools, heldBack, config) => {
  expect(languageToolsConfig({ ...DEFAULT_LANGUAGE_TOOLS, ...tools }, heldBack)).toEqual(config);
});

const HOST: TaskSettings = { ...DEFAULT_TASK_SETTINGS, isolation: 'none', approvals: 'always' };
const SANDBOX: TaskSettings = { ...HOST, isolation: 'process' };
const NO_DOWNLOADS = { ...DEFAULT_LANGUAGE_TOOLS, autoDownload: false };

test.each([
  ['ask', HOST],
  ['auto', { ...HOST, approvals: 'auto' }],
  ['off', { ...HOST, languageTools: NO_DOWNLOADS }],
  ['off', { ...SANDBOX, languageTools: { ...DEFAULT_LANGUAGE_TOOLS, lspEnabled: false } }],
  ['no-network', { ...SANDBOX, network: { mode: 'router-only', allowlist: [] } }],
  ['auto', { ...SANDBOX, network: { mode: 'allowlist', allowlist: [] } }],
] as const)('downloads are "%s"', (policy, settings) => {
  expect(languageDownloadPolicy(settings)).toBe(policy);
});

test('the engine may not start a server that it would have to download without leave', () => {
  const heldBack = (settings: TaskSettings) =>
    heldBackServers(settings, { allowed: ['vue'], declined: [] }, ({ id }) => id === 'gopls');
  const asked = heldBack(HOST);
  expect(asked).toHaveLength(KNOWN_LANGUAGE_SERVERS.length - 6);
  for (const id of ['vue', 'gopls', 'rust']) expect(asked).not.toContain(id);
  expect(heldBack({ ...HOST, languageTools: NO_DOWNLOADS })).toContain('vue');
  expect(heldBack({ ...HOST, approvals: 'auto' })).toEqual([]);
  expect(heldBack({ ...SANDBOX, languageTools: NO_DOWNLOADS })).toEqual([]);
});

test.each([
  ['.ts', ['typescript']],
  ['.json', ['biome']],
  ['.vue', ['vue']],
  ['.txt', []],
])('files that end in %s need %s', (extension, ids) => {
  expect(serversForExtensions(new Set([extension])).map(({ id }) => id)).toEqual(ids);
});

test('a chat shows what becomes of the servers for its files', () => {
  const states = (settings: TaskSettings) =>
    languageViews({
      settings,
      running: ['typescript'],
      extensions: new Set(['.ts', '.go', '.rs', '.py', '.php', '.lua']),
      consent: { allowed: ['pyright'], declined: ['lua-ls'] },
      isInstalled: ({ id }) => id === 'rust',
    }).map(({ id, state }) => `${id}: ${state}`);
  expect(states(HOST)).toEqual([
    'typescript: running',
    'pyright: will-download',
    'gopls: ask',
    'lua-ls: declined',
    'php intelephense: ask',
    'rust: installed',
  ]);
  expect(states(SANDBOX)).toContain('rust: needs-toolchain');
  expect(
    languageViews({
      settings: HOST,
      running: [],
      extensions: new Set(['.vue']),
      consent: NO_LANGUAGE_CONSENT,
      isInstalled: () => false,
    }),
  ).toEqual([
    { id: 'vue', language: 'Vue', program: '@vue/language-server', source: 'npm', state: 'ask' },
  ]);
});
