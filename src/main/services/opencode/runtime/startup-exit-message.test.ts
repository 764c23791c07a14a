import { expect, test } from 'vitest';
import { startupExitMessage } from './startup-exit-message.ts';

const DENIED = ['starting "here"', `Error: EPERM: operation not permitted, open '/Users/v/x y'`];

test.each([
  ['agent-sandbox-access-denied: /Users/v/x y', DENIED, 'process', 'darwin'],
  ['agent-host-access-denied: /Users/v/x y', DENIED, 'host', 'darwin'],
  ['agent-host-access-denied', ['Permission denied'], 'host', 'darwin'],
  ['agent-startup-exited: 1', ['EPERMIT'], 'host', 'darwin'],
  ['agent-startup-exited: 1', DENIED, 'process', 'linux'],
] as const)('%s', (message, output, driver, os) => {
  expect(startupExitMessage(1, output, driver, os)).toBe(message);
});
