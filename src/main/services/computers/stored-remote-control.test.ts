import { expect, test } from 'vitest';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import { OFF_REMOTE_CONTROL } from '../../../domain/computers/remote-control.ts';
import { readRemoteControl, StoredRemoteControl } from './stored-remote-control.ts';

const [PHONE, LAPTOP, TABLET] = ['a', 'b', 'c'].map(letter => letter.repeat(26)) as [
  string,
  string,
  string,
];
const message = {
  id: '1b4e28ba-2fa1-41d2-883f-0016d3cca427',
  deviceId: PHONE,
  chatId: 'chat_1',
  text: 'Later',
  createdAt: 1,
  expiresAt: 2,
};

test('damage costs only what it hit: blocked devices stay blocked, and nobody is let do more', () => {
  const { value, unreadable } = readRemoteControl({
    enabled: true,
    policy: { desktopActions: 'yes', levels: { [LAPTOP]: 'drvie', x: 1 }, blocked: [TABLET, 7] },
    deferred: [{ ...message, text: '' }, message],
    codeFailures: 19,
    codeLocks: -1,
  });
  expect(value).toMatchObject({
    enabled: true,
    policy: { desktopActions: false, levels: { [LAPTOP]: 'view' }, blocked: [TABLET] },
    deferred: [message],
    codeFailures: 19,
    codeLocks: 0,
  });
  expect(unreadable).toHaveLength(5);
});

test.each([
  [{ allowControl: true, desktopActions: true }, true],
  [{ allowControl: false, desktopActions: true }, false],
])('of an earlier version the policy %j lets others drive: %s', (policy, enabled) => {
  const { value } = readRemoteControl({
    enabled: true,
    policy: { ...policy, levels: { [PHONE]: 'view' }, blocked: [LAPTOP] },
  });
  expect(value).toMatchObject({ enabled, policy: { desktopActions: true, blocked: [] } });
  expect(value.policy.levels).toEqual({});
});

test('what could not be read is kept in a copy before anything takes its place', () => {
  const { store } = openedStore();
  const settings = {
    get: store.getSetting.bind(store),
    set: store.setSetting.bind(store),
    quarantine: store.quarantineSetting.bind(store),
  };
  const damaged = { enabled: 'on' };
  store.setSetting('remoteControl', damaged);
  const stored = new StoredRemoteControl(settings, () => {});
  expect(stored.value.policy).toEqual(OFF_REMOTE_CONTROL.policy);
  stored.save({ enabled: true });
  expect(store.getSetting('remoteControl#unreadable', null)).toEqual(damaged);
  expect(new StoredRemoteControl(settings, () => {}).value.enabled).toBe(true);
});
