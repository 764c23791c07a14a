import { expect, test } from 'vitest';
import { assertMountGrantable } from './linux-grants.ts';

const DATA = '/home/u/.config/verdal';
const SCOPE = {
  homeDir: '/home/u',
  runtimeDir: '/srv/session',
  dataDir: DATA,
  sandboxDir: `${DATA}/sandbox/bwrap`,
};
const PROJECT = 'a1'.repeat(32);

test.each([
  ['ro', '/', 'sockets'],
  ['ro', '/home', 'sockets'],
  ['ro', '/home/u', 'sockets'],
  ['ro', '/tmp', 'sockets'],
  ['ro', '/var', 'sockets'],
  ['ro', '/run/media/usb', 'sockets'],
  ['ro', '/srv/session/bus', 'sockets'],
  ['ro', DATA, "the sandbox's own directory"],
  ['ro', '/home/u/.config', "the sandbox's own directory"],
  ['ro', '/home/u/.local', 'the agent engine keeps its own files there'],
  ['ro', '/home/u/.cache/opencode', 'the agent engine keeps its own files there'],
  ['rw', '/home/u/.ssh', 'for writing'],
  ['rw', `${DATA}/project-memory`, 'for writing'],
] as const)('no sandbox gets %s access to %s', (mode, hostPath, reason) => {
  expect(() => assertMountGrantable({ hostPath, mode }, SCOPE)).toThrow(reason);
});

test.each([
  ['ro', '/home/u/.ssh'],
  ['rw', '/home/u/projects/.git'],
  ['rw', '/tmp/build'],
  ['rw', `${DATA}/memory`],
  ['rw', `${DATA}/project-memory/${PROJECT}`],
] as const)('a sandbox may get %s access to %s', (mode, hostPath) => {
  expect(() => assertMountGrantable({ hostPath, mode }, SCOPE)).not.toThrow();
});
