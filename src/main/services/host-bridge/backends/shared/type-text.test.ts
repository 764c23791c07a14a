import { expect, onTestFinished, test, vi } from 'vitest';
import { failure } from '../host-backend.ts';
import { typeText } from './type-text.ts';

const MS_PER_SIGN = 20;

test('types a long text in pieces that no sign is cut by', async () => {
  const text = `a${'😀'.repeat(120)}\r\n`.repeat(2);
  const chunks: string[] = [];
  const send = async (chunk: string) => void chunks.push(chunk);
  const result = await typeText(text, MS_PER_SIGN, 45_000, send);
  expect(result).toEqual({ ok: true, text: `Typed ${text.length} characters.` });
  expect(chunks.length).toBeGreaterThan(3);
  expect(chunks.join('')).toBe(text);
  for (const chunk of chunks) expect(chunk.isWellFormed()).toBe(true);
});

test('tells how much is written when it is stopped, fails, or has no time left', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const text = 'a'.repeat(250);
  const type = (timeoutMs: number, failsAt = 9, stopsAt = 9) => {
    let [sent, asked] = [0, 0];
    return typeText(
      text,
      MS_PER_SIGN,
      timeoutMs,
      async chunk => {
        vi.setSystemTime(Date.now() + chunk.length * MS_PER_SIGN);
        return ++sent === failsAt ? failure('нет клавиш') : undefined;
      },
      async () => (++asked === stopsAt ? 'стоп' : null),
    );
  };
  expect(await type(45_000, 1)).toEqual(failure('нет клавиш'));
  expect(await type(45_000, 2)).toEqual(
    failure('Введено 100 из 250 символов, затем ошибка: нет клавиш'),
  );
  expect(await type(45_000, 9, 2)).toEqual(
    failure('Введено 200 из 250 символов, затем остановлено: стоп'),
  );
  // The first piece is always tried.
  expect(await type(100)).toMatchObject({
    error: expect.stringMatching(/^Введено 100 из 250 символов: время вызова истекло/),
  });
});
