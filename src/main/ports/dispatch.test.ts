import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { z } from 'zod';
import { testPlatform } from '../../../test/support/test-platform.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import { logFlushed, setLogConsole, setLogFile } from '../services/log/log.ts';
import { forgetSecret, rememberSecret } from '../services/log/secrets.ts';
import { nullable, optional } from './argument-parser.ts';
import { strictLimitsOfCall } from './call-limits.ts';
import { createDispatch } from './dispatch.ts';
import { updateMethods } from './families/update.ts';
import { methodTable } from './method-table.ts';
import { PORT_ARGUMENTS } from './port-arguments.ts';
import type { PortContext, PortHandler } from './port-context.ts';
import { fail } from './validators/ipc-validate.ts';

const folder = mkdtempSync(join(tmpdir(), 'dispatch-'));
afterAll(() => rmSync(folder, { recursive: true }));
setLogConsole(false);
let logFile = '';
let logs = 0;
beforeEach(() => {
  logs += 1;
  logFile = join(folder, `${logs}.log`);
  setLogFile(logFile);
});

async function logged(): Promise<readonly string[]> {
  await logFlushed();
  try {
    return readFileSync(logFile, 'utf8')
      .trimEnd()
      .split('\n')
      .map(line => line.replace(/^\S+ /, ''));
  } catch {
    return [];
  }
}

const context = (localExecution = true) =>
  ({ platform: { localExecution }, settings: { doc: {} } }) as PortContext;
const anything = (value: unknown) => value;

/** The method "git.commit", which takes up to four arguments, as `handler` does it. */
function dispatchTo(handler: PortHandler, closing = false) {
  const table = methodTable(context(), undefined, {
    families: { git: () => ({ 'git.commit': handler }) },
    arguments: {
      git: { commit: [optional(anything), nullable(anything), anything, anything] },
    },
  });
  return createDispatch({ table, closing: () => closing });
}

test('the application answers its own methods', async () => {
  const { platform } = testPlatform();
  const updates = platform.updates({ auto: () => true, channel: 'stable', onState() {}, log() {} });
  const table = methodTable({ ...context(), updates }, undefined, {
    families: { update: updateMethods },
    arguments: PORT_ARGUMENTS,
  });
  const dispatch = createDispatch({ table, closing: () => false });
  expect(await dispatch('update.state', [])).toEqual({
    version: null,
    downloaded: false,
    installing: false,
    progress: null,
    manual: null,
    automatic: false,
    channel: 'stable',
  });
  await expect(dispatch('update.state', [1])).rejects.toThrow('invalid call: too many arguments');
});

test('a handler gets absent, null, NaN and bytes as four different things', async () => {
  const dispatch = dispatchTo(async (...args) => args);
  const args = [undefined, null, Number.NaN, Uint8Array.of(0)];
  expect(await dispatch('git.commit', args)).toStrictEqual(args);
});

test.each([
  ['git.commit', { length: 0 }],
  ['git.push', []],
  ['git.constructor', []],
  ['constructor', []],
  [undefined, []],
  [['git.commit'], []],
])('%j with %j is no port method', async (method, args) => {
  const call = dispatchTo(async () => 'answered')(method, args);
  await expect(call).rejects.toEqual(new VerdalError('unknown-port-method', 'unknown port method'));
});

test('once closing has begun nothing starts, and nothing is logged', async () => {
  const call = dispatchTo(async () => 'answered', true)('no method', undefined);
  await expect(call).rejects.toEqual(new Error('application-closing'));
  expect(await logged()).toEqual([]);
});

const schema = z.object({ job: z.object({ hour: z.number('an hour') }) });

test.each<[string, () => unknown, Error, readonly string[]]>([
  ['a refused argument', () => fail('path'), new Error('invalid call: path'), []],
  [
    'a refused argument that callers know by a code',
    () => fail('unregistered attachment'),
    new VerdalError('unregistered-attachment', 'invalid call: unregistered attachment'),
    [],
  ],
  [
    'a value that does not fit its schema',
    () => schema.parse({ job: {} }),
    new Error('invalid call: job.hour: an hour'),
    [],
  ],
  [
    'a schema failure without a place',
    () => z.string('a name').parse(1),
    new Error('invalid call: a name'),
    [],
  ],
  [
    'a schema failure without a reason',
    () => {
      throw new z.ZodError([]);
    },
    new Error('invalid call: invalid arguments'),
    [],
  ],
  [
    'a message that is a code',
    () => {
      throw new Error('remote-control-unavailable');
    },
    new VerdalError('remote-control-unavailable'),
    ['git.commit failed: remote-control-unavailable'],
  ],
  [
    'a coded failure that quotes a secret',
    () => {
      throw new VerdalError('git-refused', 'no access with hunter2');
    },
    new VerdalError('git-refused', 'no access with ***'),
    ['git.commit failed: no access with ***'],
  ],
  [
    'a failure with a system error behind it',
    () => {
      throw new Error('no connection', {
        cause: Object.assign(new Error('connect'), { code: 'ECONNREFUSED' }),
      });
    },
    new Error('no connection'),
    ['git.commit failed: no connection (ECONNREFUSED)'],
  ],
  [
    'a failure with a talkative one behind it',
    () => {
      throw new Error('no answer', { cause: new Error(`hunter2${'a'.repeat(300)}`) });
    },
    new Error('no answer'),
    [`git.commit failed: no answer (***${'a'.repeat(197)})`],
  ],
  [
    'a thrown text',
    () => {
      throw 'gone';
    },
    new VerdalError('gone'),
    ['git.commit failed: gone'],
  ],
])(
  '%s reaches the caller masked, and the log when it is ours',
  async (_, handler, error, lines) => {
    rememberSecret('hunter2');
    const call = dispatchTo(async () => handler())('git.commit', [null, null]);
    await expect(call).rejects.toEqual(error);
    forgetSecret('hunter2');
    expect(await logged()).toEqual(lines);
  },
);

test('overlapping calls each keep their own limits', async () => {
  const dispatch = dispatchTo(async () => {
    await new Promise(resolve => setImmediate(resolve));
    return strictLimitsOfCall();
  });
  const limits = [{ strictLimits: false }, {}, { strictLimits: true }, undefined];
  const calls = limits.map(options => dispatch('git.commit', [null, null], options));
  expect(await Promise.all(calls)).toEqual([false, true, true, true]);
  expect(strictLimitsOfCall()).toBe(true);
});

test('a host that runs nothing itself refuses what acts on this computer', async () => {
  const answer = async () => 'answered';
  const table = methodTable(context(false), undefined, {
    families: {
      skills: () => ({ 'skills.list': answer }),
      git: () => ({ 'git.push': answer }),
    },
    arguments: { skills: { list: [] }, git: { push: [] } },
  });
  await expect(table.get('skills.list')?.([1, 2])).rejects.toThrow(
    'host-local-execution-unavailable',
  );
  expect(await table.get('git.push')?.([])).toBe('answered');
});

test('a method outside its family stops the start', () => {
  const families = { remote: () => ({ 'remoteControl.open': async () => {} }) };
  expect(() => methodTable(context(), undefined, { families, arguments: {} })).toThrow(
    'port method misplaced: remoteControl.open',
  );
});
