import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  Controlling,
  DrivenComputer,
} from '../../../../../test/support/computers/driven-computer.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskSettings,
} from '../../../../domain/tasks/task-settings.ts';
import { type PeerConfirmation, RemoteControlPeerCommands } from './peer-commands.ts';

const settings = DEFAULT_TASK_SETTINGS;
const ask = (partId: string, outsideSandbox: boolean) => ({
  chatId: 'chat_1',
  chatTitle: 'A task',
  partId,
  kind: 'permission',
  summary: 'click OK',
  outsideSandbox,
  askedAt: 1,
});

let other: DrivenComputer;
let here: Controlling;
let commands: RemoteControlPeerCommands;
let asked: PeerConfirmation[];
let answer: () => boolean;
let mayDrive: boolean;
let commandsFrom: (isWeb: boolean) => RemoteControlPeerCommands;

beforeEach(() => {
  asked = [];
  answer = () => true;
  mayDrive = true;
  other = new DrivenComputer('other');
  other.answers['session.read'] = () => ({
    settings,
    models: [],
    connectors: [],
    skills: [],
    agents: [],
    platform: 'linux',
    sandbox: { kind: 'idle' },
    permissions: { screenRecording: 'granted', accessibility: 'granted' },
  });
  other.answers['decisions.list'] = () => ({ open: [ask('inside', false), ask('outside', true)] });
  here = new Controlling([other]);
  const assertDrivable = () => {
    if (!mayDrive) throw new RemoteError('remote-control-peer-unknown');
  };
  commandsFrom = isWeb =>
    new RemoteControlPeerCommands({
      controller: here.controller,
      authorize: () => {
        assertDrivable();
        return assertDrivable;
      },
      deviceName: () => 'Laptop',
      confirm: async request => {
        asked.push(request);
        return answer();
      },
      isWeb,
    });
  commands = commandsFrom(false);
});
afterEach(() => {
  here.controller.close();
});

test.each<[string, Partial<TaskSettings>, boolean]>([
  ['another model', { modelId: 'other' }, false],
  ['a folder', { folders: [{ path: '/a', mode: 'rw' }] }, true],
  ['another network', { network: { mode: 'off', allowlist: [] } }, true],
  ['a rule', { permissionRules: [{ tool: 'bash', pattern: '*', action: 'allow' }] }, true],
])('the user confirms what changes the reach of a task: %s', async (_, change, isAsked) => {
  const changed = { ...settings, ...change };
  expect((await commands.configure('other', 'chat_1', changed, settings)).state).toBe('done');
  const request = { kind: 'session-settings', computer: 'Laptop', settings: changed };
  expect(asked).toEqual(isAsked ? [request] : []);
  expect(other.asked('session.configure')).toMatchObject([
    { settings: changed, expected: settings, strict_limits: true },
  ]);
});

test('settings that the user has not seen are not replaced', async () => {
  const seen = { ...settings, modelId: 'seen' };
  await expect(commands.configure('other', 'chat_1', settings, seen)).rejects.toThrow(
    'remote-control-settings-stale',
  );
  expect(asked).toEqual([]);
});

test('only an approval outside the other sandbox is confirmed here', async () => {
  const { answerPermission } = commands;
  const decide = answerPermission.bind(commands, 'other', 'chat_1');
  expect((await decide('inside', 'once')).state).toBe('done');
  expect((await decide('outside', 'reject')).state).toBe('done');
  expect(asked).toEqual([]);
  expect((await decide('outside', 'once')).state).toBe('done');
  expect(asked).toEqual([{ kind: 'desktop-action', computer: 'Laptop', summary: 'click OK' }]);
  await expect(decide('gone', 'once')).rejects.toThrow('decision-already-answered');

  answer = () => false;
  await expect(decide('outside', 'once')).rejects.toThrow('remote-control-declined');
  // The computer leaves the account while the dialog is open.
  answer = () => {
    mayDrive = false;
    return true;
  };
  await expect(decide('outside', 'once')).rejects.toThrow('remote-control-peer-unknown');
  expect(other.asked('decision.permission')).toHaveLength(3);
});

test('a browser approves what leaves the other sandbox with a code, where its owner allows that', async () => {
  const web = commandsFrom(true);
  const decide = (...code: string[]) =>
    web.answerPermission('other', 'chat_1', 'outside', 'once', ...code);
  await expect(decide('123456')).rejects.toThrow('remote-control-web-restricted');
  const info = Object(other.answers['host.info']?.({}));
  other.answers['host.info'] = () => ({ ...info, approval_code: true });
  await web.open('other', 'chat_1');
  await expect(decide()).rejects.toThrow('remote-control-code-required');
  expect((await decide('123456')).state).toBe('done');
  expect(other.asked('decision.permission')).toMatchObject([{ otp: '123456' }]);

  other.answers['port.call'] = () => ({ ok: true, value: null });
  const answer = ['chat_1', 'outside', 'once'];
  await web.portCall('other', 'agent.answerPermission', answer, '654321');
  expect(other.asked('port.call')).toMatchObject([{ args: answer, otp: '654321' }]);
  expect(asked).toEqual([]);
});

test('an answer by way of the other application passes the same gate, and fails aloud', async () => {
  const call = (...values: readonly unknown[]) =>
    commands.portCall('other', 'agent.answerPermission', values);
  await expect(call('chat_1', 'outside', 'always')).rejects.toThrow('method-unavailable');
  expect(await call('chat_1', 'outside', 'once', 'a note')).toBeNull();
  expect(asked).toHaveLength(1);

  other.answers['decision.permission'] = () => {
    throw new RemoteError('forbidden');
  };
  await expect(call('chat_1', 'outside', 'once')).rejects.toMatchObject({ code: 'forbidden' });
  other.answers['decision.permission'] = () => here.controller.closePeer('other');
  await expect(call('chat_1', 'outside', 'once')).rejects.toMatchObject({
    code: 'remote-control-call-outcome-unknown',
  });
  expect(other.asked('port.call')).toEqual([]);
});

test('nothing goes to a computer that may not be driven, nor by methods that are not for others', async () => {
  for (const method of ['remoteControl.state', 'transcription.state', 'auth.signOut']) {
    await expect(commands.portCall('other', method, [])).rejects.toThrow('method-unavailable');
  }
  mayDrive = false;
  await expect(commands.open('other', null)).rejects.toThrow('remote-control-peer-unknown');
  await expect(commands.portEvents('other', true)).rejects.toThrow('remote-control-peer-unknown');
  await commands.portEvents('other', false);
  expect(other.requests).toEqual([]);
});

test('a new task appears in the list, and the followed chat stays followed', async () => {
  await commands.open('other', 'chat_1');
  await commands.fork('other', 'chat_1', null);
  await vi.waitFor(() => expect(other.asked('subscribe')).toHaveLength(2));
  expect(other.asked('subscribe')[1]).toEqual({ chat_id: 'chat_1' });
});
