import { expect, test } from 'vitest';
import type { RemoteControlAuditEntry } from '../../../../domain/computers/remote-control.ts';
import { AuditLog } from './audit-log.ts';

const entry = (
  at: number,
  method: string,
  result: RemoteControlAuditEntry['result'],
): RemoteControlAuditEntry => {
  const code = result === 'ok' ? null : 'forbidden';
  return { at, deviceId: 'phone', deviceName: 'Phone', method, chatId: null, result, code };
};

test('a device that may do nothing pushes out its own refusals, and not what others did', () => {
  const stored = new Map<string, unknown>();
  const audit = new AuditLog(
    {
      get: (key, fallback) => stored.get(key) ?? fallback,
      set: (key, value) => stored.set(key, value),
    },
    () => 0,
  );
  for (let at = 0; at < 1500; at += 1) audit.add(entry(at, 'chat.send', 'ok'));
  for (let at = 0; at < 1000; at += 1) audit.add(entry(at, `app:method${at}`, 'rejected'));
  const list = audit.list();
  expect(list).toHaveLength(2000);
  expect(list[0]?.method).toBe('app:method999');
  expect(list.filter(({ result }) => result === 'ok')).toHaveLength(1500);
});
