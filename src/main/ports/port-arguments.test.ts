import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';
import { type ArgumentParser, nullable, optional } from './argument-parser.ts';
import { type ArgumentTable, PORT_ARGUMENTS, validatePortArguments } from './port-arguments.ts';
import { str } from './validators/ipc-validate.ts';

const text: ArgumentParser<string> = value => str(value, 'text', 8);
/** Cut to two entries, or refused with more under strict limits. */
const pair: ArgumentParser<unknown> = (value, strictLimits) => {
  if (strictLimits && Array.isArray(value) && value.length > 2)
    throw new Error('maximum 2 entries');
  return Array.isArray(value) ? value.slice(0, 2) : value;
};
const table: ArgumentTable = {
  files: {
    workFolder: [],
    rename: [text, optional(text), optional(text)],
    write: [text, nullable(text)],
  },
  git: { commit: [optional(pair)] },
};

test.each([
  ['files.workFolder', [], []],
  ['files.rename', ['a'], ['a']],
  ['files.rename', ['a', undefined], ['a', undefined]],
  ['files.rename', ['a', undefined, 'c'], ['a', undefined, 'c']],
  ['files.write', ['a', null], ['a', null]],
  ['files.rename', ['12345678'], ['12345678']],
])('%s takes %j', (method, args, parsed) => {
  expect(validatePortArguments(method, args, true, table)).toStrictEqual(parsed);
});

test.each([
  ['files.workFolder', [undefined], 'too many arguments'],
  ['files.write', ['a'], 'text must be a string ≤ 8'],
  ['files.rename', ['a', null], 'text must be a string ≤ 8'],
  ['files.rename', ['123456789'], 'text must be a string ≤ 8'],
  ['files.open', [], 'unknown method'],
  ['files.constructor', [], 'unknown method'],
  ['constructor.name', [], 'unknown method'],
  ['files', [], 'unknown method'],
])('%s refuses %j: %s', (method, args, reason) => {
  expect(() => validatePortArguments(method, args, true, table)).toThrow(reason);
});

test('strict limits refuse a list that is otherwise cut, also where it is optional', () => {
  const args = [[1, 2, 3]];
  expect(validatePortArguments('git.commit', args, false, table)).toEqual([[1, 2]]);
  expect(() => validatePortArguments('git.commit', args, true, table)).toThrow('maximum 2 entries');
});

const folders = Array.from({ length: 33 }, (_, index) => ({ path: `/${index}`, mode: 'ro' }));
const longTask = { ...DEFAULT_TASK_SETTINGS, folders };
const device = 'a'.repeat(26);

test.each([
  ['agent.createChat', [longTask]],
  ['agent.updateSettings', ['chat', longTask]],
  ['remote.prepareProject', [longTask, 'request']],
  ['remote.attach', [longTask, 'session']],
  ['remoteControl.configure', [device, 'chat', DEFAULT_TASK_SETTINGS, longTask]],
])('%s gives no task fewer folders than a window has sent', (method, args) => {
  expect(() => validatePortArguments(method, args)).toThrow('folders: maximum 32 entries');
  expect(validatePortArguments(method, args, false)).toHaveLength(args.length);
});

test('a value that cannot become a text or a number is refused like any other', () => {
  const mute = { toString: null, valueOf: null };
  const inTask = Object.keys(DEFAULT_TASK_SETTINGS).map(field => ({
    ...DEFAULT_TASK_SETTINGS,
    [field]: mute,
  }));
  const values = [mute, [mute], [[mute]], ...inTask];
  const table: ArgumentTable = PORT_ARGUMENTS;
  for (const [method, parsers] of Object.values(table).flatMap(family => Object.entries(family))) {
    for (const parse of parsers) {
      for (const value of values)
        expect(() => parse(value, true, {}), method).not.toThrow(TypeError);
    }
  }
});
