import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';
import { copyConsent } from './copy-consent.ts';
import { fallbackConsent } from './fallback-consent.ts';
import { remoteConsent, sessionAccessDetail } from './remote-consent.ts';
import { serverActionConsent } from './server-action-consent.ts';

const SERVER = { name: 'VPS big', address: 'https://big.example.org', kind: 'opencode' } as const;
const ACTION = { kind: 'desktop-action', computer: 'Mini', summary: 'x'.repeat(5000) } as const;

test('Enter declines whatever reaches outside of this computer', () => {
  const questions = [
    copyConsent('en', SERVER, ['/a']),
    remoteConsent('en', ACTION),
    serverActionConsent('en', 'Big', 'project'),
  ];
  for (const { buttons, defaultButton = 0, cancelButton } of questions) {
    expect([buttons?.[defaultButton], cancelButton]).toEqual(['Cancel', defaultButton]);
  }
  expect(fallbackConsent('en', '')).toMatchObject({ defaultButton: 0, cancelButton: 1 });
  expect(remoteConsent('en', ACTION).detail).toHaveLength(1200);
});

test.each([
  [8, '/8\n\nhttps:'],
  [10, '/8\n+2\n\nhttps:'],
])('of %i folders that are copied to a server eight are named', (count, end) => {
  const folders = Array.from({ length: count }, (_, at) => `/${at + 1}`);
  expect(copyConsent('ru', SERVER, folders).detail).toContain(end);
});

test('the access of a session is told as the settings show it', () => {
  const settings = {
    ...DEFAULT_TASK_SETTINGS,
    folders: [{ path: '/home/ann/site', mode: 'ro' }],
    network: { mode: 'allowlist', allowlist: ['a.example', 'b.example'] },
  } as const;
  expect(sessionAccessDetail('en', settings).split('\n')).toEqual([
    'Apply these access settings to the session on the other computer?',
    'Isolation: No isolation',
    'Network: Allowed domains — a.example, b.example',
    'Approvals: Auto',
    'Browser: ✓; Computer use: ✓',
    'Read only: /home/ann/site',
  ]);
  const off = { ...settings, network: { mode: 'off', allowlist: [] } } as const;
  expect(sessionAccessDetail('ru', off)).toContain('\nСеть: Только Tarn LLM\n');
});
