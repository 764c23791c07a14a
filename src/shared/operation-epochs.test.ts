import { expect, test } from 'vitest';
import { OperationEpochs } from './operation-epochs.ts';

test.each<[string, (epochs: OperationEpochs) => void, string[]]>([
  ['nothing happened', () => {}, []],
  ['one key moved on', epochs => epochs.advance('a'), ['a']],
  ['all were invalidated', epochs => epochs.invalidateAll(), ['a', 'b']],
  ['a key is gone', epochs => epochs.retain(new Set(['b'])), ['a']],
  ['it was closed', epochs => epochs.close(), ['a', 'b']],
])('when %s, exactly the overtaken work is told', (_, change, cancelled) => {
  const epochs = new OperationEpochs('overtaken');
  const checks = { a: epochs.capture('a'), b: epochs.capture('b') };
  change(epochs);
  for (const [key, check] of Object.entries(checks)) {
    if (cancelled.includes(key)) expect(check).toThrow('overtaken');
    else check();
  }
});

test('work that begins after a cancellation runs, until the epochs are closed', () => {
  const epochs = new OperationEpochs('overtaken');
  epochs.capture('a');
  epochs.advance('a');
  epochs.capture('a')();
  epochs.invalidateAll();
  epochs.capture('a')();
  epochs.close();
  expect(epochs.capture('a')).toThrow('overtaken');
});
