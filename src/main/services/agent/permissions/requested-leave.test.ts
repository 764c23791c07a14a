import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { askingChats } from '../../../../../test/support/agent/asking-chats.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { permissionRequest } from '../../opencode/engine-records.ts';
import { permissionCard } from './permission-card.ts';
import { leaveKey, requestedLeave } from './requested-leave.ts';

test.each([
  ['a file', 'read', 'notes.txt', {}, 'allow'],
  ['a file behind a link', 'read', 'away/key.txt', {}, 'ask'],
  ['a link to a file', 'read', 'key.txt', {}, 'ask'],
  ['a search', 'grep', 'key', { path: '.' }, 'allow'],
  ['a search behind a link', 'grep', 'key', { path: 'away' }, 'ask'],
  ['a folder behind a link', 'external_directory', 'away/*', {}, 'ask'],
] as const)('%s is judged by its real place', (_, type, path, metadata, decision) => {
  const { decide, request, card, outside } = chatWithLinks({ approvals: 'auto-read' });
  const asked = request(type, path, metadata);
  expect(decide(asked)).toBe(decision);
  if (decision === 'ask') expect(card(asked).resource).toContain(outside);
});

test('the user’s rules hold behind a link, too', () => {
  const { decide, request, change, outside } = chatWithLinks({ approvals: 'auto' });
  const asked = request('edit', 'away/key.txt');
  expect(decide(asked)).toBe('allow');
  change({ permissionRules: [{ tool: 'edit', pattern: `${outside}/*`, action: 'deny' }] });
  expect(decide(asked)).toBe('deny');
});

test('an answer for the whole chat covers no other place to which a patch moves the file', () => {
  const { decide, request, remember } = chatWithLinks({ approvals: 'auto-read' });
  const change = request('edit', 'notes.txt');
  remember(change);
  expect(decide(change)).toBe('allow');
  const files = [{ relativePath: 'notes.txt', movePath: '/etc/notes.txt' }];
  expect(decide(request('edit', 'notes.txt', { files }))).toBe('ask');
});

/** The chat's folder has links to a folder outside and to the file in it. */
function chatWithLinks(settings: Partial<TaskSettings>) {
  const { context, approvals, change } = askingChats(settings);
  const { sid, state } = context.sessionOf('one') ?? expect.fail('no session');
  const outside = temporaryFolder();
  const folder = context.workFolder('one');
  mkdirSync(folder);
  context.env?.dirs.set('one', folder);
  for (const place of [outside, folder]) writeFileSync(join(place, 'notes.txt'), '');
  symlinkSync(outside, join(folder, 'away'));
  symlinkSync(join(outside, 'key.txt'), join(folder, 'key.txt'));
  type Request = ReturnType<typeof permissionRequest.parse>;
  return {
    outside,
    change,
    request: (permission: string, path: string, metadata = {}) =>
      permissionRequest.parse({
        id: 'request',
        sessionID: sid,
        permission,
        patterns: [permission === 'grep' ? path : join(folder, path)],
        metadata,
      }),
    decide: (request: Request) => approvals.permissionDecision(state, request),
    card: (request: Request) => permissionCard(context, state, request),
    remember: (request: Request) =>
      state.remembered.add(leaveKey(requestedLeave(context, state, request))),
  };
}
