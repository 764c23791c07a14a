import { expect, test } from 'vitest';
import { runCloseSteps, shutdownSequence } from './shutdown.ts';

test('services close in their own order, one by one, also past one that fails', async () => {
  const closed: string[] = [];
  const step = (name: string, close: () => unknown = () => {}) => ({
    name,
    async close() {
      closed.push(`${name} begins`);
      await close();
      closed.push(name);
    },
  });
  const sequence = shutdownSequence([
    step('log'),
    step('store'),
    step('agent', () => Promise.reject(new Error('stuck'))),
    step('sign-in', () => new Promise(resolve => setTimeout(resolve, 5))),
  ]);
  await runCloseSteps(sequence);
  expect(closed).toEqual([
    'sign-in begins',
    'sign-in',
    'agent begins',
    'store begins',
    'store',
    'log begins',
    'log',
  ]);
});

test('a service that nobody gave a place in the order is found at start', () => {
  expect(() => shutdownSequence([{ name: 'new service', close() {} }])).toThrow(
    'shutdown step without a place in the order: new service',
  );
});
