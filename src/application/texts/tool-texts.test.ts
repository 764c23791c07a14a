import { expect, test } from 'vitest';
import { toolErrorText, toolOutputText } from './tool-texts.ts';
import { makeTranslator } from './translator.ts';

const t = makeTranslator('en');

test.each([
  ['tool-output-truncated\n\nend', '… the rest of the output was left out\n\nend'],
  ['start\n\ntool-output-truncated', 'start\n\n… the rest of the output was left out'],
  [
    'begun\n\nКоманда остановлена по времени.',
    'begun\n\nThe command was stopped: its time ran out.',
  ],
  ['a\ntool-output-truncated\nb', 'a\ntool-output-truncated\nb'],
])('notes are worded only around an output: %j', (output, text) => {
  expect(toolOutputText(t, output)).toBe(text);
});

test.each([
  ['tool-rejected-by-user', 'You declined this action.'],
  ['Tool execution aborted', 'The action was stopped before its end.'],
  [
    'Unknown: FileSystem.writeFile (/papers/a (1).txt)',
    'Could not write /papers/a (1).txt: the agent may only read that folder, or the disk is full.',
  ],
  [
    'Transport error (GET https://example.org/page)',
    'Could not reach example.org. Check the task’s “Network” setting and your internet connection.',
  ],
  ['File not found: /work/a.txt', null],
])('the failure %j is worded as %j', (error, text) => {
  expect(toolErrorText(t, error)).toBe(text);
});
