import { expect, test } from 'vitest';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { UNTITLED_CHAT } from '../../../../domain/chats/chat-titles.ts';
import { peerChatsSchema } from '../../../../domain/computers/peer-views.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../../domain/tasks/task-settings.ts';
import { listPeerChats, peerTitleLabel } from './peer-chat-list.ts';

const onServer = {
  ...DEFAULT_TASK_SETTINGS,
  executionTarget: { kind: 'remote', connectionId: 'server', directory: '/a' },
} as const;

function chat(id: string, fields: Partial<ChatRecord> = {}): ChatRecord {
  return {
    id,
    title: id,
    createdAt: 1,
    updatedAt: 1,
    pinned: false,
    folder: null,
    status: 'idle',
    settings: DEFAULT_TASK_SETTINGS,
    ...fields,
  };
}

test('a driving computer sees what is listed here, the newest first, in a form that it accepts', () => {
  const chats = [
    chat('old', { folder: 'C:\\Work\\Site\\' }),
    chat('archived', { archivedAt: 5 }),
    chat('deleted', { deletedAt: 5 }),
    chat('new', { updatedAt: 3, title: 'a'.repeat(301), titleLabel: { kind: 'untitled' } }),
    chat('served', { updatedAt: 2, settings: onServer }),
  ];
  const decisions = [{ chatId: 'old' }, { chatId: 'new' }, { chatId: 'old' }];
  const sources = { chats: () => chats, decisions: () => decisions };

  const all = listPeerChats(sources, { servers: true, titleLabels: true });
  expect(peerChatsSchema.parse({ chats: all }).chats).toEqual(all);
  const idle = { status: 'idle', project: null, waiting: 0 };
  expect(all).toEqual([
    { ...idle, id: 'new', title: 'a'.repeat(300), updatedAt: 3, waiting: 1 },
    { ...idle, id: 'served', title: 'served', updatedAt: 2, server: 'Server' },
    { ...idle, id: 'old', title: 'old', updatedAt: 1, project: 'Site', waiting: 2 },
  ]);
  const local = listPeerChats(sources, { servers: false, titleLabels: false });
  expect(local.map(({ id }) => id)).toEqual(['new', 'old']);
});

test.each<[string, Pick<ChatRecord, 'title' | 'titleLabel'>, unknown]>([
  [
    'a fork says what it was made of',
    { title: 'A (форк)', titleLabel: { kind: 'fork', source: 'A' } },
    { kind: 'fork', source: 'A' },
  ],
  [
    'a fork with a title of its own says nothing',
    { title: 'B', titleLabel: { kind: 'fork', source: 'A' } },
    undefined,
  ],
  [
    'an untitled chat says so',
    { title: UNTITLED_CHAT, titleLabel: { kind: 'untitled' } },
    { kind: 'untitled' },
  ],
  ['the words of a user are marked as such', { title: UNTITLED_CHAT, titleLabel: null }, null],
])('%s', (_, titled, label) => {
  expect(peerTitleLabel(titled)).toEqual(label);
});
