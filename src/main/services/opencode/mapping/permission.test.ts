import { expect, test } from 'vitest';
import { permissionRequest } from '../engine-records.ts';
import { context } from './fixtures/recorded-session.ts';
import { mapPermission } from './permission.ts';

const connectorTool = (tool: string) =>
  tool === 'connector_mail_send' ? { name: 'Mail', operation: 'send' } : undefined;

test.each([
  [
    'a command',
    { permission: 'bash', patterns: ['wc -l a'], metadata: { command: 'wc -l a' } },
    { action: 'permission-action-run-command', detail: 'wc -l a', kind: 'shell' },
  ],
  [
    'files outside',
    { permission: 'external_directory', patterns: ['/guest/a/*', '/guest/b/*'] },
    {
      action: 'permission-action-outside-folder',
      resource: '/home/vera/a/*, /home/vera/b/*',
      detail: '/guest/a/*, /guest/b/*',
    },
  ],
  [
    'a change',
    {
      permission: 'edit',
      metadata: { filepath: '/guest/a.txt', diff: '--- a\n+++ a\n@@ -1 +1 @@\n-old\n+new\n' },
    },
    {
      action: 'permission-action-edit-file',
      resource: '/home/vera/a.txt',
      detail: '@@ -1 +1 @@\n-old\n+new',
      kind: 'write',
    },
  ],
  [
    'a connector',
    { permission: 'connector_mail_send', patterns: ['*'] },
    { action: 'Mail', detail: 'send', kind: 'connector' },
  ],
  [
    'a subagent',
    { permission: 'task', patterns: ['general'], metadata: { description: 'Look around' } },
    { action: 'permission-action-delegate', detail: 'Look around', kind: 'agent' },
  ],
  [
    'a search',
    { permission: 'websearch', patterns: ['weather'], metadata: { query: 'weather' } },
    { action: 'permission-action-search-web', detail: 'weather', kind: 'web' },
  ],
  [
    'a tool without words of its own',
    { permission: 'browser_click', patterns: ['*'] },
    { action: 'permission-action-use-tool', detail: 'browser_click' },
  ],
])('asks about %s', (_, request, card) => {
  const asked = permissionRequest.parse({ id: 'per', sessionID: 'ses', ...request });
  expect(mapPermission(asked, { ...context, connectorTool })).toMatchObject(card);
});
