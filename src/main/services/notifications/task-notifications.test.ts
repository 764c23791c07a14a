import { expect, test, vi } from 'vitest';
import { Emitter } from '../../../shared/emitter.ts';
import type { NotificationEvent, NotificationOptions } from '../../../shell/shell.ts';
import {
  rememberBounded,
  TaskNotifications,
  type TaskNotificationsOptions,
} from './task-notifications.ts';

test.each([
  ['done', 'Task finished', 'Report: It is written.'],
  ['error', 'Task failed', 'Report'],
  ['awaiting', 'Task needs your approval', 'Report'],
] as const)('a task that becomes %s is told once, and a click opens it', (status, title, body) => {
  const { notifications, shown, opened } = notified();
  notifications.onChat({ id: 'c', title: 'Report', status: 'running' });
  notifications.onChat({ id: 'c', title: 'Report', status });
  notifications.onChat({ id: 'c', title: 'Report', status });
  expect(shown).toMatchObject([{ title, body, silent: false }]);
  shown[0]?.events.emit({ type: 'click' });
  expect(opened).toEqual(['c']);
});

test('what a user has seen, switched off or never followed is no news', () => {
  const options = { focused: () => true, enabled: () => true };
  const { notifications, shown } = notified({
    focused: () => options.focused(),
    enabled: () => options.enabled(),
  });
  const becomes = (status: 'running' | 'done' | 'stopped') =>
    notifications.onChat({ id: 'c', title: 'Report', status });
  becomes('running');
  becomes('done');
  options.focused = () => false;
  becomes('done');
  becomes('running');
  becomes('stopped');
  options.enabled = () => false;
  becomes('done');
  options.enabled = () => true;
  notifications.reset();
  becomes('done');
  expect(shown).toEqual([]);
});

test('a file that the agent hands over is told once, whatever its message tells later', () => {
  const { notifications, shown } = notified({ language: () => 'ru', sound: () => false });
  notifications.fileSent('c', 'part', 'C:\\Reports\\May.xlsx', 'By month');
  notifications.fileSent('c', 'part', 'C:\\Reports\\May.xlsx', 'By month, corrected');
  notifications.fileSent('c', 'other', '/home/me/notes.md');
  expect(shown).toMatchObject([
    { title: 'Агент прислал файл', body: 'May.xlsx: By month', silent: true },
    { title: 'Агент прислал файл', body: 'notes.md' },
  ]);
});

test('of another computer only new decisions are told, in one notification', () => {
  const { notifications, shown, opened } = notified();
  const decision = (id: string) => ({ chatId: id, partId: 'p', chatTitle: `Chat ${id}` });
  notifications.onPeerDecisions('laptop', 'Laptop', [decision('a')]);
  notifications.onPeerDecisions('laptop', 'Laptop', ['a', 'b', 'c', 'd'].map(decision));
  expect(shown).toMatchObject([{ title: 'Laptop needs your answer', body: 'Chat b +2' }]);
  shown[0]?.events.emit({ type: 'click' });
  expect(opened).toEqual(['peer-chat:laptop:b']);
});

test('a bounded memory forgets the oldest first', () => {
  const values = new Set<string>();
  const known = ['a', 'b', 'a', 'c', 'a'].map(value => rememberBounded(values, value, 2));
  expect(known).toEqual([true, true, false, true, true]);
});

function notified(changes: Partial<TaskNotificationsOptions> = {}) {
  const shown: (NotificationOptions & { readonly events: Emitter<NotificationEvent> })[] = [];
  const opened: string[] = [];
  const notifications = new TaskNotifications({
    enabled: () => true,
    sound: () => true,
    language: () => 'en',
    focused: () => false,
    recap: () => 'It is written.',
    open: key => opened.push(key),
    log: vi.fn(),
    notifications: {
      isSupported: () => true,
      create(options) {
        const events = new Emitter<NotificationEvent>();
        return { events, show: () => void shown.push({ ...options, events }) };
      },
    },
    ...changes,
  });
  return { notifications, shown, opened };
}
