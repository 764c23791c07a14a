import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../tasks/task-settings.ts';
import { livePermission } from './live-permission.ts';
import type { ToolRequest } from './permission-rules.ts';

const ROOTS = ['/home/vera/work'];
const MODES = ['always', 'auto-read', 'auto'] as const;

function request(type: string, ...patterns: readonly string[]): ToolRequest {
  return { type, subjects: patterns.map(pattern => [pattern]) };
}

function decisions(asked: ToolRequest, readOnly: boolean, changes: Partial<TaskSettings> = {}) {
  return MODES.map(approvals =>
    livePermission({ ...DEFAULT_TASK_SETTINGS, ...changes, approvals }, asked, ROOTS, readOnly),
  ).join(' ');
}

const WITHOUT_TOOLS: Partial<TaskSettings> = {
  tools: {
    browser: false,
    computerUse: false,
    documents: false,
    servers: false,
    terminal: false,
    connectors: [],
  },
  subagents: { enabled: false, maxParallel: 1 },
  network: { mode: 'off', allowlist: [] },
  permissionRules: [
    { tool: 'task', pattern: '*', action: 'allow' },
    { tool: 'webfetch', pattern: '*', action: 'allow' },
    { tool: 'skill', pattern: '*', action: 'allow' },
  ],
};

const [ASK, ALLOW, DENY] = ['ask ask ask', 'allow allow allow', 'deny deny deny'];
const CAREFUL = 'ask ask allow';

// The decisions by mode: of an agent, of one that only reads, and with every tool switched off.
test.each([
  [request('bash', 'ls'), CAREFUL, ASK, CAREFUL],
  [request('bash', 'ls', 'sudo id'), DENY, DENY, DENY],
  [request('edit', 'a.txt'), CAREFUL, DENY, CAREFUL],
  [request('read', 'a.txt'), ALLOW, ALLOW, ALLOW],
  [request('webfetch', 'https://a.example'), 'ask allow allow', 'ask allow allow', DENY],
  [
    request('external_directory', '/home/vera/work/*'),
    'ask allow allow',
    'ask allow allow',
    'ask allow allow',
  ],
  [request('external_directory', '/home/vera/work/*', '/etc/*'), CAREFUL, CAREFUL, CAREFUL],
  [request('doom_loop', 'read'), CAREFUL, CAREFUL, CAREFUL],
  [request('task', 'general'), ALLOW, DENY, DENY],
  [request('skill', 'tarn-docx'), ALLOW, ALLOW, DENY],
  [request('todowrite'), ALLOW, ALLOW, ALLOW],
  [request('constructor'), CAREFUL, ASK, CAREFUL],
  [request('host_click'), ALLOW, DENY, DENY],
  [request('host_browser_navigate'), ALLOW, DENY, DENY],
  [request('host_preview_open'), ALLOW, DENY, DENY],
  [request('host_server_start'), ALLOW, DENY, DENY],
  [request('host_terminal_run'), ALLOW, DENY, DENY],
  [request('host_ui_recap'), ALLOW, DENY, ALLOW],
  [request('host_calls_list'), ALLOW, DENY, ALLOW],
  [request('host_schedules_create'), ALLOW, DENY, ALLOW],
  [request('browser_click'), CAREFUL, DENY, DENY],
  [request('connector_mail_send'), CAREFUL, DENY, CAREFUL],
  [request('docs_xlsx_read'), ALLOW, ALLOW, DENY],
  [request('docs_xlsx_write'), CAREFUL, DENY, DENY],
])('$type $subjects', (asked, agent, reader, withoutTools) => {
  expect(decisions(asked, false)).toBe(agent);
  expect(decisions(asked, true)).toBe(reader);
  expect(decisions(asked, false, WITHOUT_TOOLS)).toBe(withoutTools);
});

test('the rules of the user refine the mode, but lift no ban', () => {
  const permissionRules = [
    { tool: 'bash', pattern: '*', action: 'allow' },
    { tool: 'webfetch', pattern: 'https://a.example/*', action: 'allow' },
    { tool: 'read', pattern: '*.env', action: 'deny' },
  ] as const;
  const ruled = (asked: ToolRequest) => decisions(asked, false, { permissionRules });
  expect(ruled(request('bash', 'npm test'))).toBe(ALLOW);
  expect(ruled(request('bash', 'sudo id'))).toBe(DENY);
  expect(ruled(request('webfetch', 'https://a.example/x'))).toBe(ALLOW);
  expect(ruled(request('read', 'a.txt', 'b/.env'))).toBe(DENY);
  expect(decisions(request('bash', 'npm test'), true, { permissionRules })).toBe(ASK);
});

test('a star in the name of a granted folder opens no other folder', () => {
  const settings = { ...DEFAULT_TASK_SETTINGS, approvals: 'auto-read' } as const;
  const decide = (path: string) =>
    livePermission(settings, request('external_directory', path), ['/home/vera/*/'], false);
  expect(decide('/home/vera/*/notes/*')).toBe('allow');
  expect(decide('/home/vera/private/*')).toBe('ask');
});
