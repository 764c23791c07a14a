import { expect, test } from 'vitest';
import type { PeerView } from './peer-views.ts';
import {
  assertPeerOutcome,
  parsePeerChatId,
  parsePeerChatKey,
  parsePeerProjectPath,
  peerChatKey,
  peerComputers,
  peerProjectPath,
} from './peers.ts';
import type { RemoteDevice } from './remote-control.ts';

test('keys of other computers are read back, and refused when they are no such keys', () => {
  expect(parsePeerChatKey(peerChatKey('abc', 'x:y'))).toEqual({ deviceId: 'abc', chatId: 'x:y' });
  expect(parsePeerChatId('peer:abc:x:y')).toEqual({ deviceId: 'abc', chatId: 'x:y' });
  expect(parsePeerProjectPath(peerProjectPath('dev', 'a:b'))).toEqual({
    deviceId: 'dev',
    name: 'a:b',
  });
  const refused = [
    parsePeerChatKey('peer-chat:ABC:x'),
    parsePeerChatId('peer::x'),
    parsePeerChatId('x'),
  ];
  expect([...refused, parsePeerProjectPath('peer::x'), parsePeerProjectPath('peer:x:')]).toEqual(
    Array(5).fill(null),
  );
});

test('only other computers that can be driven and have been seen are shown', () => {
  const device = (id: string, fields: Partial<RemoteDevice> = {}): RemoteDevice => ({
    id,
    name: id,
    platform: 'linux',
    presence: 'online',
    presenceAt: 1,
    addedAt: 1,
    hosting: true,
    self: false,
    ...fields,
  });
  const view: PeerView = {
    deviceId: 'shown',
    chats: [],
    decisions: [],
    snapshotAt: 1,
    level: 'drive',
    desktopActions: false,
    error: null,
  };
  const devices = [
    device('this', { self: true }),
    device('web', { platform: 'web' }),
    device('closed', { hosting: false }),
    device('unseen'),
    device('shown', { presence: 'offline' }),
  ];
  const views = { this: view, web: view, closed: view, shown: view };
  expect(peerComputers(devices, views).map(({ device: { id } }) => id)).toEqual(['shown']);
});

test('an outcome other than done is a failure with its own code, or one of its state', () => {
  expect(() => assertPeerOutcome({ state: 'done' })).not.toThrow();
  expect(() => assertPeerOutcome({ state: 'rejected', error: 'forbidden' })).toThrow('forbidden');
  expect(() => assertPeerOutcome({ state: 'unknown' })).toThrow('peers.outcome.unknown');
});
