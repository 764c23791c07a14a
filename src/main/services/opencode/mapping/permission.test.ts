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
    'a patch that changes, moves and deletes',
    {
      permission: 'edit',
      metadata: {
        files: [
          { filePath: '/guest/a', type: 'update', patch: '--- a\n+++ a\n@@ -1 +1 @@\n-1\n+2\n' },
          { filePath: '/guest/b', type: 'move', movePath: '/guest/c', patch: '--- b\n+++ b\n' },
          { filePath: '/guest/d', type: 'delete', patch: '@@ -1 +0,0 @@\n-3\n' },
        ],
      },
    },
    {
      detail: [
        '@@ /home/vera/a\n@@ -1 +1 @@\n-1\n+2',
        '@@ /home/vera/b → /home/vera/c',
        '@@ /home/vera/d → /dev/null\n@@ -1 +0,0 @@\n-3',
      ].join('\n'),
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
