import { expect, test } from 'vitest';
import type {
  RemoteConnectionInfo,
  RemoteRouterState,
} from '../../../../domain/servers/remote-connections.ts';
import { RemoteServerRecovery } from './remote-server-recovery.ts';

const OVERRIDDEN = 'remote-router-config-overridden';

function server(
  status: RemoteConnectionInfo['status'],
  error: string | null,
  link?: RemoteRouterState['status'],
): RemoteConnectionInfo {
  return {
    id: '0'.repeat(24),
    name: 'Server',
    address: 'https://server.example.org',
    username: 'opencode',
    kind: 'opencode',
    status,
    version: null,
    isolation: 'unverified',
    error,
    ...(link && { router: stateOf(link) }),
  };
}

function stateOf(status: RemoteRouterState['status']): RemoteRouterState {
  return { status, routerUrl: 'https://router.example.org', user: null, error: null };
}

function recoveryWith(failures: { readonly verify?: string; readonly provision?: string } = {}) {
  const done: string[] = [];
  const clock = { now: 0 };
  const act = (name: 'verify' | 'provision') => async () => {
    done.push(name);
    if (failures[name]) throw new Error(failures[name]);
    return stateOf('linked');
  };
  const recovery = new RemoteServerRecovery({
    verify: act('verify'),
    provision: act('provision'),
    redeem: async () => done.push('redeem'),
    now: () => clock.now,
  });
  return { recovery, done, clock };
}

test.each([
  ['a new password', server('error', 'remote-authentication-rejected'), true, ['redeem'], false],
  ['a server that is away', server('error', 'remote-connection-failed'), true, [], false],
  ['a missing link', server('connected', null), false, ['redeem'], true],
  ['a link that the user ended', server('connected', null, 'unlinked'), true, [], true],
  ['a question in the browser', server('connected', null, 'authorizing'), false, [], false],
  ['a broken link', server('connected', null, 'error'), true, ['verify', 'provision'], true],
])('recovers from %s', async (_, from, wasReady, expected, isReady) => {
  const { recovery, done } = recoveryWith({ verify: OVERRIDDEN });
  expect(await recovery.recover('one', wasReady, from)).toBe(isReady);
  expect(done).toEqual(expected);
});

test.each([
  ['ever less often', 'remote-router-no-models', [0, 30, 90, 210, 450]],
  ['soon again while the server is at work', 'remote-router-server-busy', [0, 30, 60, 90, 120]],
])('tries %s', async (_, provision, expected) => {
  const { recovery, done, clock } = recoveryWith({ verify: OVERRIDDEN, provision });
  const times: number[] = [];
  for (let second = 0; times.length < expected.length; second += 5) {
    clock.now = second * 1000;
    const before = done.length;
    await recovery.recover('one', false, server('connected', null, 'error'));
    if (done.length > before) times.push(second);
  }
  expect(times).toEqual(expected);
});
