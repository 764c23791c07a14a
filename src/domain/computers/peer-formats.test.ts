import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../tasks/task-settings.ts';
import { parseSessionInfo } from './peer-session-info.ts';
import { hostEventSchema, peerChatsSchema } from './peer-views.ts';
import { carryPortResult, PORT_RESULT_BUDGET, portResultSchema } from './port-result.ts';

const info = {
  settings: DEFAULT_TASK_SETTINGS,
  models: [],
  connectors: [],
  skills: [],
  agents: [],
  platform: 'linux',
  sandbox: { kind: 'preparing', stage: 'download', progress: 40 },
  permissions: { screenRecording: 'granted', accessibility: 'missing' },
  addedLater: true,
};

test('the settings of a chat are read through their gate, and those of a server are refused', () => {
  const readSettings = (value: unknown) => ({ ...(value as TaskSettings), modelId: 'checked' });
  const read = parseSessionInfo(info, readSettings);
  expect(read.settings.modelId).toBe('checked');
  expect(read.sandbox).toEqual(info.sandbox);
  const onServer = { kind: 'remote', connectionId: 'a', directory: '/a' };
  const settings = { ...DEFAULT_TASK_SETTINGS, executionTarget: onServer };
  expect(() => parseSessionInfo({ ...info, settings }, readSettings)).toThrow('remote-chat');
});

test('a result that cannot travel becomes a failure, with a code only for those who know codes', () => {
  const room = PORT_RESULT_BUDGET - '{"ok":true,"value":""}'.length;
  const circular: { self?: unknown } = {};
  circular.self = circular;
  const failure = (code: string) => ({ ok: false, error: code, code });

  expect(carryPortResult(undefined, true)).toEqual({ ok: true, value: null });
  expect(carryPortResult('a'.repeat(room), true).ok).toBe(true);
  expect(carryPortResult('a'.repeat(room + 1), true)).toEqual(failure('remote-result-too-large'));
  // Bytes count, not characters.
  expect(carryPortResult('я'.repeat(room / 2 + 1), false)).toEqual({
    ok: false,
    error: 'remote-result-too-large',
  });
  expect(carryPortResult(circular, true)).toEqual(failure('remote-result-unserializable'));
  expect(carryPortResult(1n, true)).toEqual(failure('remote-result-unserializable'));
});

test('what another computer says is refused where it breaks its form', () => {
  const chat = {
    id: 'chat_1',
    title: 'A task',
    status: 'idle',
    updatedAt: 1,
    project: null,
    waiting: 0,
  };
  const label = { kind: 'fork', source: 'A', sourceSuffixes: ['copy'] };
  const accepted = {
    chats: [
      { ...chat, titleLabel: label },
      { ...chat, titleLabel: null },
    ],
  };
  expect(peerChatsSchema.parse(accepted)).toEqual(accepted);

  const serverRef = { address: 'http://10.0.0.1', directory: '/a', sessionId: 'ses_1' };
  const refused = [
    peerChatsSchema.safeParse({ chats: [{ ...chat, serverRef }] }),
    peerChatsSchema.safeParse({ chats: Array(301).fill(chat) }),
    hostEventSchema.safeParse({ type: 'stale', chat_id: 'a', more: 1 }),
    portResultSchema.safeParse({ ok: false, error: 'No', code: 'Not A Code' }),
    portResultSchema.safeParse({ ok: true, more: 1 }),
  ];
  expect(refused.map(({ success }) => success)).toEqual(refused.map(() => false));
});
