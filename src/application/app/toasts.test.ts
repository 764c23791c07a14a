import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { encodeIpcPortError, VerdalError } from '../../domain/ports/port-errors.ts';
import { INITIAL_APP_STATE } from './app-state.ts';
import { AppStore } from './app-store.ts';
import { TOAST_MS, Toasts } from './toasts.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function opened() {
  const store = new AppStore(INITIAL_APP_STATE);
  return { toasts: new Toasts(store), shown: () => store.get().ui.toast };
}

test('a new notice replaces the old one and has its full time', () => {
  const { toasts, shown } = opened();
  const first = toasts.report(new Error('offline'));
  vi.advanceTimersByTime(1000);
  toasts.toast('saved');
  toasts.clear(first);
  vi.advanceTimersByTime(TOAST_MS - 1);
  expect(shown()?.text).toBe('saved');
  vi.advanceTimersByTime(1);
  expect(shown()).toBeNull();
});

test('shows what a failed call said, and lets its caller go on', async () => {
  const { toasts, shown } = opened();
  const coded = encodeIpcPortError(new VerdalError('busy', 'The chat still works'));
  const failure = new Error(`Error invoking remote method 'port:call': Error: ${coded}`);
  expect(await toasts.guarded(Promise.reject(failure), [])).toEqual([]);
  expect(shown()).toMatchObject({
    kind: 'error',
    text: 'The chat still works',
    errorCode: 'busy',
    reported: true,
  });
});

test('shows nothing once it is disposed', () => {
  const { toasts, shown } = opened();
  toasts.dispose();
  expect(toasts.report(new Error('late'))).toBeUndefined();
  expect(shown()).toBeNull();
});
