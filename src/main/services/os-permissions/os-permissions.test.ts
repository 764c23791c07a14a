import { expect, test, vi } from 'vitest';
import { PERMISSION_KEYS } from '../../../domain/onboarding/onboarding.ts';
import { type OsPermissionsOptions, OsPermissionsService } from './os-permissions.ts';

function service<Changes extends Partial<OsPermissionsOptions>>(changes?: Changes) {
  let asked = false;
  const options = {
    platform: 'darwin' as const,
    isTrustedAccessibilityClient: vi.fn(async () => false),
    getMediaAccessStatus: vi.fn(async () => 'not-determined'),
    requestScreenCapture: vi.fn(async () => {}),
    showNotification: vi.fn(async (): Promise<unknown> => null),
    openExternal: vi.fn(async () => {}),
    osascript: vi.fn(async () => ({ code: 0, complaints: '' })),
    automationAsked: () => asked,
    markAutomationAsked: () => {
      asked = true;
    },
    bundleId: undefined,
    log: vi.fn(),
  };
  const permissions = new OsPermissionsService({ ...options, ...changes });
  return { options, permissions };
}

test('other systems are asked nothing', async () => {
  const { options, permissions } = service({ platform: 'linux' });
  for (const key of PERMISSION_KEYS) {
    const status = await permissions.request(key);
    expect(new Set(Object.values(status))).toEqual(new Set(['not-applicable']));
    await permissions.openSettings(key);
  }
  expect(options.isTrustedAccessibilityClient).not.toHaveBeenCalled();
  expect(options.openExternal).not.toHaveBeenCalled();
});

test.each([
  [0, '', 'granted'],
  [1, 'Not authorised to send Apple events to System Events. (-1743)', 'denied'],
  [1, 'execution error: something else', 'not-determined'],
])(
  'automation is looked at only once the user was asked: %s %s',
  async (code, complaints, found) => {
    const osascript = vi.fn(async () => ({ code, complaints }));
    const { permissions } = service({ osascript });
    expect((await permissions.status()).automation).toBe('not-determined');
    expect(osascript).not.toHaveBeenCalled();
    expect((await permissions.request('automation')).automation).toBe(found);
  },
);

test('a refused notification counts until one is shown', async () => {
  const { options, permissions } = service();
  options.showNotification.mockResolvedValueOnce('failed');
  expect((await permissions.request('notifications')).notifications).toBe('denied');
  expect((await permissions.status()).notifications).toBe('denied');
  expect((await permissions.request('notifications')).notifications).toBe('unknown');
});

test('what is not granted at once is left to the settings of the system', async () => {
  const { options, permissions } = service({ bundleId: 'an app' });
  options.requestScreenCapture.mockRejectedValueOnce(new Error('busy'));
  await permissions.request('screen');
  expect(options.openExternal).toHaveBeenLastCalledWith(expect.stringMatching(/ScreenCapture$/));
  await permissions.openSettings('notifications');
  expect(options.openExternal).toHaveBeenLastCalledWith(
    expect.stringMatching(/notifications\?id=an%20app$/),
  );
  options.getMediaAccessStatus.mockResolvedValue('restricted');
  expect((await permissions.status()).screen).toBe('denied');
  expect(await permissions.hostPermissions()).toEqual({
    screenRecording: 'missing',
    accessibility: 'missing',
  });
});
