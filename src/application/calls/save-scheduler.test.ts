import { expect, test } from 'vitest';
import { type Save, SaveScheduler } from './save-scheduler.ts';

const NEVER = 2 ** 30;

/** A field whose saves are answered by the test. */
function savedField() {
  const saved: string[] = [];
  const answers: ((answer: boolean) => void)[] = [];
  const save =
    (text: string): Save =>
    () => {
      saved.push(text);
      return new Promise<boolean>(resolve => answers.push(resolve));
    };
  return { saved, save, answer: (answer: boolean) => answers.shift()?.(answer) };
}

test('whoever leaves a field at once has it saved, as it was last', async () => {
  const scheduler = new SaveScheduler(NEVER);
  const { saved, save, answer } = savedField();
  for (const text of ['h', 'he', 'hello']) scheduler.schedule('title', save(text));
  expect(scheduler.state).toBe('saving');

  const flushed = scheduler.flush();
  answer(true);

  expect(await flushed).toBe(true);
  expect(saved).toEqual(['hello']);
  expect(scheduler.state).toBe('saved');
});

test('of what is typed while a field is being saved only the last is saved after it', async () => {
  const scheduler = new SaveScheduler(NEVER);
  const { saved, save, answer } = savedField();
  scheduler.schedule('title', save('first'));
  void scheduler.flush();
  for (const text of ['second', 'third']) {
    scheduler.schedule('title', save(text));
    void scheduler.flush();
  }
  expect(saved).toEqual(['first']);

  answer(true);
  await expect.poll(() => saved).toEqual(['first', 'third']);
  answer(true);
  await expect.poll(() => scheduler.state).toBe('saved');
});

test('a field that could not be saved stays so, with its cause, until it is', async () => {
  const scheduler = new SaveScheduler(NEVER);
  let works = false;
  scheduler.schedule('title', async onCause => {
    if (!works) onCause('disk full');
    return works;
  });
  scheduler.schedule('speaker:s1', async () => {});

  expect(await scheduler.flush()).toBe(false);
  expect([scheduler.state, scheduler.error]).toEqual(['error', 'disk full']);

  works = true;
  expect(await scheduler.retry()).toBe(true);
  expect([scheduler.state, scheduler.error]).toEqual(['saved', undefined]);
});
