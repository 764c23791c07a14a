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

test('of too many facts, key points go first, and never those of the end alone', async () => {
  const segments = phrases(1000, 'x'.repeat(100));
  const found = await extractFacts(segments, label, 'en', async ({ user }) => {
    const lines = user.split('\n');
    const step = Math.ceil(lines.length / 60);
    const facts = lines
      .filter((_, index) => index % step === 0)
      .map((line, index) => ({
        type: index % 3 === 0 ? 'decision' : 'key_point',
        text: 'x',
        quote: /Phrase \d+/.exec(line)?.[0],
      }));
    return JSON.stringify({ facts });
  });
  const decisions = found?.facts.filter(({ type }) => type === 'decision') ?? [];
  expect(found?.facts).toHaveLength(120);
  expect(decisions.length).toBeGreaterThan(50);
  expect(Number(found?.facts.at(-1)?.segmentId.slice(4))).toBeGreaterThan(970);
  expect(found).not.toHaveProperty('coveredUntilSec');
});

function phrases(count: number, words: string): readonly TranscriptSegment[] {
  const numbers = Array.from({ length: count }, (_, index) => 10_000 + index);
  return transcript(...numbers.map(number => `me: Phrase ${number} ${words}`));
}
