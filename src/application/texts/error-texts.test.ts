import { expect, test } from 'vitest';
import { encodeIpcPortError, VerdalError } from '../../domain/ports/port-errors.ts';
import { errorMessageText } from './error-texts.ts';
import { permissionActionText, permissionNoteText } from './permission-texts.ts';
import {
  approvalCodeErrorText,
  peerErrorText,
  scheduleErrorText,
  summaryErrorKey,
  transcriptionErrorText,
  transferConflictKey,
} from './screen-error-texts.ts';
import { makeTranslator, type TextKey, type TextParams } from './translator.ts';

const ru = makeTranslator('ru', 'linux');
const en = makeTranslator('en', 'linux');

const quotaBody = (reason: string) =>
  JSON.stringify({
    error: { message: 'no', metadata: { reason, resets_at: '2030-02-05T12:00:00Z' } },
  });

test.each<[unknown, TextKey, TextParams?, string?]>([
  [new VerdalError('task-not-found', 'Something: else'), 'chat.error.taskNotFound'],
  [
    new Error(
      `Error invoking remote method 'x': Error: ${encodeIpcPortError(new VerdalError('task-not-found'))}`,
    ),
    'chat.error.taskNotFound',
  ],
  [new Error('invalid call: task-not-found'), 'chat.error.taskNotFound'],
  ['remote-connection-failed: timeout', 'remote.error.connection', {}, ': timeout'],
  ['remote-connection-failed: 502', 'remote.error.connection'],
  ['sandbox-wsl-start-failed: no kernel', 'settings.isolation.error.wslStart', {}, ' (no kernel)'],
  ['desktop-access-ide: Editor\r\nwhy', 'error.desktopAccess.ide', { app: 'Editor' }],
  ['desktop-access-ide', 'remote.error.generic', {}, ' (desktop-access-ide)'],
  [
    'sandbox-image-no-space: 900 20',
    'settings.isolation.error.imageSpace',
    { required: '900', available: '20' },
  ],
  ['push-config-refused: core.hooksPath', 'git.error.configRefused', { key: 'core.hooksPath' }],
  [
    new VerdalError('pull-config-refused', 'core.pager'),
    'git.error.configRefusedPull',
    { key: 'core.pager' },
  ],
  [
    new VerdalError('push-config-refused', 'two words'),
    'remote.error.generic',
    {},
    ' (push-config-refused)',
  ],
  ['some-new-unconfirmed', 'remote.error.outcomeUnknown', {}, ' (some-new-unconfirmed)'],
  [new Error('another task is running in a different environment'), 'chat.error.environmentBusy'],
  [new Error('Окружение задачи остановлено'), 'chat.permission.note.environmentStopped'],
  ['agent-router-error (402): Insufficient credits', 'error.insufficientBalance'],
  ['two-words', 'error.unexpected'],
  ['the opencode server left', 'error.agentService'],
  [new TypeError('Failed to fetch'), 'error.network'],
  ['net::ERR_CONNECTION_RESET', 'error.network'],
  ['failed to fetch', 'error.unexpected'],
  [quotaBody('upstream_failure'), 'error.upstream'],
  ['agent-upstream-unavailable (503)', 'error.upstreamWithStatus', { status: '503' }],
  [
    'Ошибка роутера (502): неизвестная ошибка',
    'error.router.failed',
    { status: ' (502)', detail: en('error.router.unknown') },
  ],
  ['agent-provider-auth: revoked', 'error.router.keyRejected', {}, ': revoked'],
  ['Не удалось подключить инструмент maps', 'chat.error.agentToolConnect', {}, ': maps'],
  ['.tarn/launch.json: EACCES: denied', 'server.error.configUnreadable'],
  [
    'bwrap not found: `sudo apt install bubblewrap socat` / `sudo pacman -S bubblewrap socat`',
    'sandbox.help.install',
    { commands: 'sudo apt install bubblewrap socat · sudo pacman -S bubblewrap socat' },
  ],
  [
    "/home/me cannot be granted to the Linux process sandbox: it holds other programs' sockets; grant a folder inside it instead",
    'sandbox.refused.whole',
    { path: '/home/me' },
  ],
  [
    '/home/me/.config cannot be granted to the macOS process sandbox for writing: programs run code from there',
    'sandbox.refused.writing',
    { path: '/home/me/.config' },
  ],
  ['free-quota-exhausted never', 'error.freeQuotaNoDate'],
  [null, 'error.unexpected'],
  [Object.create(null), 'error.unexpected'],
])('%s reads as %s', (error, key, params = {}, end = '') => {
  expect(errorMessageText(en, error)).toBe(en(key, params) + end);
});

test('the end of the free quota names the day of the next one', () => {
  const typed = new VerdalError(
    'free-quota-exhausted',
    'free-quota-exhausted 2030-02-05T12:00:00Z',
  );
  expect(errorMessageText(ru, typed)).toBe('Бесплатный лимит исчерпан. Квота обновится 5 февр.');
  expect(errorMessageText(en, quotaBody('free_quota_exhausted'))).toContain('Feb 5.');
});

test('screens with words of their own fall back to the general ones', () => {
  const error = (code: string) => new VerdalError(code);
  expect([
    peerErrorText(en, error('remote-control-timeout')),
    peerErrorText(en, error('unheard-of')),
    peerErrorText(en, error('host-chat-start-upgrade-required')),
    approvalCodeErrorText(en, error('approval-code-locked')),
    approvalCodeErrorText(en, error('remote-control-timeout')),
    scheduleErrorText(en, error('schedule-revision-conflict')),
    scheduleErrorText(en, error('schedule-removed')),
    transcriptionErrorText(en, error('disk-full')),
    transcriptionErrorText(en, error('unheard-of')),
  ]).toEqual([
    en('peers.error.remote-control-timeout'),
    en('peers.error.generic'),
    en('error.hostChatStartUpgrade', { version: 'v0.1.075' }),
    en('peers.code.locked'),
    en('peers.error.remote-control-timeout'),
    en('scheduled.unified.changed'),
    en('remote.jobs.error.removed'),
    en('transcription.error.disk-full'),
    en('transcription.error.failed'),
  ]);
  expect(['server-auth', 'disk-full', 'other'].map(summaryErrorKey)).toEqual([
    'transcription.summary.error.server-auth',
    'transcription.error.disk-full',
    'transcription.summary.error.failed',
  ]);
  expect(transferConflictKey('unheard-of')).toBe('remote.transfer.reason.other');
});

test('a permission card is worded by its label, else by its code, else as it is', () => {
  const card = { action: 'Stored', resource: 'where', detail: 'what' };
  const preview = {
    kind: 'preview',
    name: 'web',
    port: 80,
    command: 'npm start',
    cwd: '/w',
  } as const;
  expect(permissionActionText(en, { ...card, actionLabel: preview })).toEqual({
    action: 'Start web and expose port 80 in Tarn',
    resource: 'Preview server web',
    detail: 'npm start\n\nFolder: /w',
  });
  const full = { ...preview, environment: 'A="1"', extraPorts: '81', readyPath: '/up' };
  expect(permissionActionText(en, { ...card, actionLabel: full }).detail).toBe(
    'npm start\n\nFolder: /w · environment: A="1" · more ports: 81\nReadiness check: GET /up',
  );
  expect(permissionActionText(en, { ...card, action: 'permission-action-repeat' }).action).toBe(
    en('chat.permission.kind.repeat'),
  );
  expect(permissionActionText(en, card)).toEqual(card);
  expect(permissionNoteText(en, { note: 'mine', noteLabel: 'taskStopped' })).toBe(
    'The task was stopped',
  );
  expect(permissionNoteText(en, { note: 'mine' })).toBe('mine');
});
