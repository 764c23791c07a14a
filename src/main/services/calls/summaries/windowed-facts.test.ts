import { expect, test } from 'vitest';
import { transcript } from '../../../../../test/support/records/calls.ts';
import type { TranscriptSegment } from '../../../../domain/calls/transcript.ts';
import { extractFacts, factWindows } from './windowed-facts.ts';

const label = (speaker: string) => speaker;

test('a long call is read in windows that overlap, and the summary says where it ends', async () => {
  // Lines of about 100 characters.
  const segments = phrases(4000, 'x'.repeat(70));
  const windows = factWindows(segments, label);
  expect(windows).toHaveLength(4);
  for (const [index, window] of windows.slice(1).entries()) {
    const before = windows[index] ?? [];
    const again = before.filter(segment => window.includes(segment));
    expect(again.map(({ text }) => text).join('').length).toBeGreaterThan(1400);
    expect(again.length).toBeLessThan(40);
  }
  const found = await extractFacts(segments, label, 'en', async () => '{"facts": []}');
  expect(found).toEqual({ kind: 'general', facts: [], coveredUntilSec: windows[3]?.at(-1)?.end });
  expect(factWindows(phrases(1, 'x'.repeat(90_000)), label)).toHaveLength(1);
});

test('a fact of two windows is told once, with all that either knew', async () => {
  const segments = phrases(500, 'x'.repeat(100));
  const shared = segments.find(segment =>
    factWindows(segments, label).every(window => window.includes(segment)),
  );
  const answers = [
    { kind: 'planning', owner: null, due: null },
    { kind: 'client', owner: 'me', due: null },
  ];
  const found = await extractFacts(segments, label, 'en', async () => {
    const { kind, ...task } = answers.shift() ?? {};
    const fact = { type: 'action_item', text: 'Do it', quote: shared?.text.slice(0, 12), ...task };
    return JSON.stringify({ kind, facts: [fact] });
  });
  expect(found).toMatchObject({ kind: 'planning', facts: [{ id: 'f1', owner: 'me' }] });
  expect(found?.facts).toHaveLength(1);
});

test.each([
  ['a speaker', 's1', 's1'],
  ['somebody who was named', 'Marketing team', 'Marketing team'],
  ['nobody, where the call names somebody else', 'Peter', null],
  ['nobody, where the user says nothing', 'me', null],
])('a task belongs to %s', async (_, owner, kept) => {
  const segments = transcript('s1: The marketing team sends me the budget');
  const fact = { type: 'action_item', text: 'Send it', quote: 'sends me the budget', owner };
  const found = await extractFacts(segments, label, 'en', async () =>
    JSON.stringify({ facts: [fact] }),
  );
  expect(found?.facts).toMatchObject([{ owner: kept }]);
});

test('of too many facts, key points go first, and never those of the end alone', async () => {
  const segments = phrases(1000, 'x'.repeat(100));
  const found = await extractFacts(segments, label, 'en', answerWith('decision', 'key_point'));
  const types = found?.facts.map(({ type }) => type) ?? [];
  expect(types).toHaveLength(120);
  expect(types.filter(type => type !== 'key_point').length).toBeGreaterThan(80);
  expect(Number(found?.facts.at(-1)?.segmentId.slice(4))).toBeGreaterThan(970);
  expect(found).not.toHaveProperty('coveredUntilSec');
});

test('a summary that has no room for all decisions says where it ends', async () => {
  const segments = phrases(1000, 'x'.repeat(100));
  const found = await extractFacts(segments, label, 'en', answerWith('decision'));
  const last = segments.find(({ id }) => id === found?.facts.at(-1)?.segmentId);
  expect(found?.facts).toHaveLength(120);
  expect(last?.end).toBeLessThan(900);
  expect(found?.coveredUntilSec).toBe(last?.end);
});

/** Finds as many facts as it may in each window, all over it, and of the given types in turn. */
function answerWith(...types: readonly string[]) {
  return async ({ user }: { readonly user: string }) => {
    const lines = user.split('\n');
    const step = Math.ceil(lines.length / 60);
    const facts = lines
      .filter((_, index) => index % step === 0)
      .map((line, index) => ({
        type: types[index % types.length],
        text: 'x',
        quote: /Phrase \d+/.exec(line)?.[0],
      }));
    return JSON.stringify({ facts });
  };
}

function phrases(count: number, words: string): readonly TranscriptSegment[] {
  const numbers = Array.from({ length: count }, (_, index) => 10_000 + index);
  return transcript(...numbers.map(number => `me: Phrase ${number} ${words}`));
}
