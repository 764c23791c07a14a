import { expect, test } from 'vitest';
import { isValidComputerName } from './devices.ts';
import { isPeerMethod, levelAllows } from './peer-methods.ts';
import { isPeerPortDurable, isPeerPortMethod, isPeerPortRead } from './peer-ports.ts';
import { projectLabel } from './peers.ts';
import { DEFAULT_REMOTE_CONTROL_POLICY, peerLevel } from './policy.ts';
import { policyPatchSchema, policySchema } from './policy-schema.ts';

const DEVICE = 'a'.repeat(26);

test('a device drives unless it was lowered, and has no level once it is blocked', () => {
  const lowered = policySchema.parse({
    desktopActions: true,
    keepAwake: false,
    levels: { [DEVICE]: 'view' },
    blocked: [],
    allowControl: true,
  });
  expect(lowered).toEqual({
    desktopActions: true,
    keepAwake: false,
    webApprovals: false,
    levels: { [DEVICE]: 'view' },
    blocked: [],
  });
  expect(peerLevel(DEFAULT_REMOTE_CONTROL_POLICY, DEVICE)).toBe('drive');
  expect(peerLevel(lowered, DEVICE)).toBe('view');
  expect(peerLevel({ ...lowered, blocked: [DEVICE] }, DEVICE)).toBeUndefined();
});

test('a change of the policy says nothing of what it leaves out, and is refused with an unknown key', () => {
  expect(policyPatchSchema.parse({ keepAwake: false })).toEqual({ keepAwake: false });
  expect(policyPatchSchema.safeParse({ keepAwake: false, allowControl: true }).success).toBe(false);
});

test('who may only watch can neither send nor call the ports, not even to read', () => {
  expect(levelAllows('view', 'chat.messages')).toBe(true);
  expect(levelAllows('view', 'chat.send')).toBe(false);
  expect(levelAllows('view', 'port.call')).toBe(false);
  expect(levelAllows('drive', 'port.call')).toBe(true);
  expect(isPeerMethod('constructor')).toBe(false);
});

test.each([
  ['agent.answerPermission', { callable: true, read: false, durable: true }],
  ['auth.state', { callable: true, read: true, durable: false }],
  ['auth.signOut', { callable: false, read: false, durable: true }],
  ['remoteControl.state', { callable: false, read: true, durable: false }],
  ['terminal.write', { callable: true, read: false, durable: false }],
  ['agent2.messages', { callable: false, read: false, durable: true }],
  ['agent.chat.messages', { callable: false, read: false, durable: true }],
])('what another computer may do with %s', (name, expected) => {
  const found = {
    callable: isPeerPortMethod(name),
    read: isPeerPortRead(name),
    durable: isPeerPortDurable(name),
  };
  expect(found).toEqual(expected);
});

test.each([
  ['   ', false],
  ['a\tb', false],
  ['Home\n', false],
  [`  ${'a'.repeat(80)}  `, true],
  ['a'.repeat(81), false],
])('whether a computer may be called %j', (name, valid) => {
  expect(isValidComputerName(name)).toBe(valid);
});

test.each([
  ['C:\\Users\\me\\Work\\', 'Work'],
  ['/home/me//notes', 'notes'],
  ['/', undefined],
  ['', undefined],
])('the folder %j is called %j', (folder, label) => {
  expect(projectLabel(folder)).toBe(label);
});
