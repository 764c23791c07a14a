// biome-ignore-all lint/suspicious/noTemplateCurlyInString: other applications write their variables so
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { type ScanOptions, scanConnectorImports } from './scan-connector-imports.ts';

const TOKEN = 'ghp_0123456789abcdef0123456789abcdef0123';
const CLAUDE_CODE = '.claude.json';
const CLAUDE_DESKTOP = '.config/Claude/claude_desktop_config.json';
const CODEX = '.codex/config.toml';

/** A home folder with these files. */
async function homeWith(files: Readonly<Record<string, unknown>>) {
  const home = temporaryFolder();
  const write = async (name: string, content: unknown) => {
    const file = join(home, name);
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, typeof content === 'string' ? content : JSON.stringify(content));
  };
  for (const [name, content] of Object.entries(files)) await write(name, content);
  const env = { GITHUB_TOKEN: TOKEN, EMPTY: '' };
  const scan = (options?: ScanOptions) =>
    scanConnectorImports(options, { home, platform: 'linux', env });
  return { write, scan };
}

async function scanOfClaude(mcpServers: unknown) {
  const { scan } = await homeWith({ [CLAUDE_CODE]: { mcpServers } });
  return scan();
}

async function scanOfCodex(text: string) {
  const { scan } = await homeWith({ [CODEX]: text });
  return scan();
}

test('reads what it can of the three files, and tells how each was found', async () => {
  const { scan } = await homeWith({
    [CLAUDE_CODE]: '{ "mcpServers": ',
    [CODEX]: '[mcp_servers.docs]\nurl = "https://docs.example.org/mcp"',
  });
  const { scan: seen } = await scan();
  expect(seen.sources).toEqual([
    { source: 'claude-code', status: 'unreadable' },
    { source: 'claude-desktop', status: 'missing' },
    { source: 'codex', status: 'found' },
  ]);
  expect(seen.items).toEqual([
    {
      key: 'codex:docs',
      source: 'codex',
      name: 'docs',
      kind: 'url',
      url: 'https://docs.example.org/mcp',
    },
  ]);
});

test('tells servers of one name apart by their projects, and lists equal ones once', async () => {
  const github = (label: string) => ({ github: { command: 'gh-mcp', args: [label] } });
  const shared = { everywhere: { command: 'run-me' } };
  const { scan } = await homeWith({
    [CLAUDE_CODE]: {
      mcpServers: shared,
      projects: {
        '/work/a': { mcpServers: { ...github('1'), ...shared } },
        '/home/x/b': { mcpServers: github('2') },
        'C:\\other\\b\\': { mcpServers: github('3') },
        '/off': { mcpServers: { unused: { command: 'x', enabled: false }, list: [] } },
      },
    },
  });
  const { items } = (await scan()).scan;
  expect(items.map(({ key, name }) => [key, name])).toEqual([
    ['claude-code:everywhere', 'everywhere'],
    ['claude-code:github', 'github (a)'],
    ['claude-code:github#2', 'github (b)'],
    ['claude-code:github#3', 'github (b #2)'],
  ]);
});

test.each([
  ['linear', { url: 'https://MCP.Linear.app/mcp/' }],
  ['filesystem', { command: 'npx', args: ['-y', '@modelcontextprotocol/server-filesystem', '/x'] }],
  ['filesystem', { command: 'npx', args: ['@modelcontextprotocol/server-filesystem@1.0.0'] }],
  ['memory', { command: 'C:\\tools\\mcp-server-memory.EXE' }],
])('recognises the catalogue’s %s', async (catalogId, definition) => {
  const { scan } = await scanOfClaude({ mine: definition });
  expect(scan.items).toMatchObject([{ kind: 'catalog', catalogId }]);
});

const GITHUB = 'https://api.githubcopilot.com/mcp';

test.each([
  ['in a variable', { headers: { authorization: 'bearer ${GITHUB_TOKEN}' } }, true],
  ['in a variable that is not set', { headers: { Authorization: 'Bearer $NO_TOKEN' } }, false],
  ['nowhere', {}, false],
])('finds the key of a catalogue service %s', async (_, definition, hasKey) => {
  const { scan, apiKeys } = await scanOfClaude({ gh: { url: GITHUB, ...definition } });
  expect(scan.items).toMatchObject([{ kind: 'catalog', catalogId: 'github', hasKey }]);
  expect([...apiKeys.values()]).toEqual(hasKey ? [TOKEN] : []);
});

test.each([
  'bearer_token_env_var = "GITHUB_TOKEN"',
  `http_headers = { CONTEXT7_API_KEY = "${TOKEN}" }`,
  'env_http_headers = { Authorization = "GITHUB_TOKEN" }',
])('finds the key where Codex keeps it: %s', async line => {
  const { scan, apiKeys } = await scanOfCodex(
    `[mcp_servers.docs]\nurl = "https://mcp.context7.com/mcp"\n${line}`,
  );
  expect(scan.items).toMatchObject([{ catalogId: 'context7', hasKey: true }]);
  expect([...apiKeys.values()]).toEqual([TOKEN]);
});

test('keeps a command with its secrets, and shows none of them', async () => {
  const { scan, servers } = await scanOfClaude({
    notes: {
      command: '${RUNNER:-npx}',
      args: ['notes', '--token', '$GITHUB_TOKEN', 'costs $5'],
      env: { KEY: '${GITHUB_TOKEN}', NONE: '${EMPTY}' },
    },
  });
  expect(servers.get('claude-code:notes')).toEqual({
    transport: 'stdio',
    command: 'npx',
    args: ['notes', '--token', TOKEN, 'costs $5'],
    env: { KEY: TOKEN, NONE: '' },
  });
  expect(scan.items).toEqual([
    {
      key: 'claude-code:notes',
      source: 'claude-code',
      name: 'notes',
      kind: 'hosted',
      hosted: 'command',
      connectorId: expect.stringMatching(/^imported_[\da-f]{24}$/),
    },
  ]);
});

test('turns the user and password of an address into a header, and lets later headers win', async () => {
  const { scan, servers } = await scanOfClaude({
    basic: { url: 'https://me:p%40ss@own.example.org/mcp?team=1', type: 'SSE' },
    both: { url: 'https://me:pass@own.example.org/', headers: { authorization: 'Token x' } },
  });
  expect(servers.get('claude-code:basic')).toEqual({
    transport: 'sse',
    url: 'https://own.example.org/mcp?team=1',
    headers: { Authorization: `Basic ${btoa('me:p@ss')}` },
  });
  expect(servers.get('claude-code:both')).toMatchObject({ headers: { authorization: 'Token x' } });
  expect(scan.items[0]?.url).toBe('https://own.example.org/mcp');
});

test.each([
  ['a variable is missing', { url: 'https://x.example.org/?key=${NO_KEY}' }, 'env'],
  ['a command’s variable is missing', { command: 'x', env: { KEY: '$NO_KEY' } }, 'env'],
  ['it has neither address nor command', { type: 'http' }, 'invalid'],
  ['its address is of another kind', { url: 'ftp://example.org', command: 'x' }, 'invalid'],
  ['it has too many arguments', { command: 'x', args: Array(257).fill('a') }, 'invalid'],
  ['a header has two lines', { url: 'https://x.org', headers: { a: 'b\nc' } }, 'invalid'],
])('says why a server can’t be used: %s', async (_, definition, problem) => {
  const { scan } = await scanOfClaude({ bad: definition });
  expect(scan.items[0]?.problem).toBe(problem);
});

test('takes the texts of Codex as they stand', async () => {
  const { servers } = await scanOfCodex(
    '[mcp_servers.x]\ncommand = "run"\nargs = ["$HOME"]\nenv_vars = ["GITHUB_TOKEN", "NONE"]\ncwd = " /w "',
  );
  expect(servers.get('codex:x')).toEqual({
    transport: 'stdio',
    command: 'run',
    args: ['$HOME'],
    env: { GITHUB_TOKEN: TOKEN },
    cwd: '/w',
  });
});

test('reads for an import the file of the item alone, and as it is now', async () => {
  const { scan, write } = await homeWith({
    [CLAUDE_DESKTOP]: { mcpServers: { a: { command: 'x' } } },
  });
  await scan();
  await write(CLAUDE_DESKTOP, { mcpServers: { a: { command: 'y' } } });
  const { scan: seen, servers } = await scan({ importKey: 'claude-desktop:a' });
  expect(seen.sources).toEqual([{ source: 'claude-desktop', status: 'found' }]);
  expect(servers.get('claude-desktop:a')).toMatchObject({ command: 'y' });
  expect((await scan({ importKey: 'elsewhere:a' })).scan).toEqual({ sources: [], items: [] });
});
