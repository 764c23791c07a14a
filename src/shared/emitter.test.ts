import { expect, test } from 'vitest';
import { Emitter } from './emitter.ts';

test('a value reaches all who listened when it came, past those that fail', () => {
  const failures: unknown[] = [];
  const emitter = new Emitter<string>(error => failures.push(error));
  const heard: string[] = [];
  const failure = new Error('broken listener');
  emitter.subscribe(value => {
    heard.push(`first ${value}`);
    endLast();
    emitter.subscribe(later => heard.push(`late ${later}`));
  });
  emitter.subscribe(() => {
    throw failure;
  });
  const endLast = emitter.subscribe(value => heard.push(`last ${value}`));
  emitter.emit('a');
  expect(heard).toEqual(['first a', 'last a']);
  expect(failures).toEqual([failure]);
  emitter.emit('b');
  expect(heard.slice(2)).toEqual(['first b', 'late b']);
});
