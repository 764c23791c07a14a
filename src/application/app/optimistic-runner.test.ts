import { expect, test } from 'vitest';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import { INITIAL_APP_STATE } from './app-state.ts';
import { AppStore } from './app-store.ts';
import { OptimisticRunner } from './optimistic-runner.ts';

/** Renames the active chat to `title`; the answer of the main process is given by hand. */
function renaming() {
  const store = new AppStore(INITIAL_APP_STATE);
  const runner = new OptimisticRunner(store);
  const calls: string[] = [];
  const answers: PromiseWithResolvers<boolean>[] = [];
  const rename = (title: string) => {
    const answer = Promise.withResolvers<boolean>();
    answers.push(answer);
    const change = { select: () => title, change: () => ({ activeChatId: title }) };
    const action = () => {
      calls.push(title);
      return answer.promise;
    };
    return runner.run('chat:1', change, action, title);
  };
  return { store, runner, calls, answers, rename };
}

test.each([
  ['keeps a change that succeeded', true, 'new'],
  ['takes back a change that was refused', false, null],
  ['takes back a change that failed', new VerdalError('unknown-chat'), null],
  ['takes back a change that failed without a code', new Error('No such chat'), null],
  [
    'keeps a change that may have happened',
    new VerdalError('remote-rename-outcome-unknown'),
    'new',
  ],
])('%s', async (_, outcome, shown) => {
  const { store, answers, rename } = renaming();
  const result = rename('new');
  expect(store.get().activeChatId).toBe('new');
  if (outcome instanceof Error) {
    answers[0]?.reject(outcome);
    await expect(result).rejects.toBe(outcome);
  } else {
    answers[0]?.resolve(outcome);
    await expect(result).resolves.toBe(outcome);
  }
  expect(store.get().activeChatId).toBe(shown);
});

test('runs the changes of one object one after another, and joins the same wish', async () => {
  const { store, calls, answers, rename } = renaming();
  const first = rename('a');
  expect(rename('a')).toBe(first);
  const second = rename('b');
  expect(store.get().activeChatId).toBe('b');
  expect(calls).toEqual(['a']);
  answers[0]?.reject(new Error('busy'));
  await expect(first).rejects.toThrow('busy');
  await expect.poll(() => calls).toEqual(['a', 'b']);
  answers[2]?.resolve(true);
  await second;
  expect(store.getAuthoritative().activeChatId).toBe('b');
});

test('a wish that failed can be tried again at once', async () => {
  const { calls, answers, rename } = renaming();
  const first = rename('a');
  answers[0]?.reject(new Error('busy'));
  await first.catch(() => void rename('a'));
  expect(calls).toEqual(['a', 'a']);
});

test('keeps nothing of what is still under way when it is disposed', async () => {
  const { store, runner, calls, answers, rename } = renaming();
  const running = rename('a');
  const waiting = rename('b');
  runner.dispose();
  expect(store.get()).toBe(INITIAL_APP_STATE);
  answers[0]?.resolve(true);
  await expect(running).resolves.toBe(true);
  await expect(waiting).rejects.toThrow('operation-cancelled');
  await expect(rename('c')).rejects.toThrow('operation-cancelled');
  expect(calls).toEqual(['a']);
  expect(store.get()).toBe(INITIAL_APP_STATE);
});
