import { expect, test } from 'vitest';
import { transcriptHash } from '../../../src/domain/calls/call-digest.ts';
import { editSegment } from '../../../src/domain/calls/edit-segment.ts';
import { callRecord, readyDigest, transcript } from '../../../test/support/records/calls.ts';
import { stopClock } from '../../../test/support/window/component-page.ts';
import { openCall } from '../../../test/support/window/open-call.ts';
import type { ScriptedWindow } from '../../../test/support/window/scripted-window.ts';

declare const scripted: ScriptedWindow;

const SEGMENTS = transcript(
  'me: Shall we ship it today',
  's1: Not before the tests pass',
  'me: Then tomorrow',
);
const CALL = callRecord({
  title: 'Release',
  status: 'ready',
  durationSec: 3,
  speakers: [
    { id: 'me', name: null },
    { id: 's1', name: null },
  ],
  segments: SEGMENTS,
  digest: { ...readyDigest('We ship tomorrow.'), sourceHash: transcriptHash(SEGMENTS) },
});
const STALE = /edited after the summary/;

test('words light up while they are heard, and wherever the user goes', async () => {
  const segments = slowly(SEGMENTS);
  const { page, button } = await openCall({ ...CALL, segments, durationSec: 60 });
  const said = () => page.locator('.is-now').allTextContents();
  const playFrom = (word: string) =>
    page.getByText(word, { exact: true }).click({ modifiers: ['Control'] });
  await playFrom('today');
  await page.locator('.segment.is-past', { hasText: 'Shall we' }).waitFor();
  await button('Pause').click();
  await page.getByRole('slider').press('Home');
  expect(await said()).toEqual(['Shall']);
  expect(await page.locator('.is-past').count()).toBe(0);
  await playFrom('tomorrow');
  await page.locator('.is-now', { hasText: 'tomorrow' }).waitFor();
  expect(await page.locator('.is-past .segment-text').allTextContents()).toEqual([
    'Shall we ship it today',
    'Not before the tests pass',
  ]);
});

test('the transcript goes on following when a chapter is chosen while it plays', async () => {
  const segments = slowly(transcript(...Array.from({ length: 30 }, () => 'me: And so on')));
  const chapters = [
    { id: 'c1', title: 'Greetings', segmentId: 'seg-1', start: 0, summary: null },
    { id: 'c2', title: 'Plans', segmentId: 'seg-16', start: 300, summary: null },
  ];
  const { page, button } = await openCall({
    ...CALL,
    segments,
    durationSec: 600,
    chapters: { chapters, modelId: 'model', createdAt: 1, sourceHash: transcriptHash(segments) },
  });
  await page.locator('.segment-time', { hasText: '05:00' }).click();
  await button('Pause').waitFor();
  await page.locator('.chapter', { hasText: 'Plans' }).click();
  // It was in sight already, and moves to the middle.
  await page.waitForFunction(() => {
    const middleOf = (selector: string) => {
      const { top = 0, bottom = 0 } =
        document.querySelector(selector)?.getBoundingClientRect() ?? {};
      return (top + bottom) / 2;
    };
    const distance = middleOf('[data-segment="seg-16"]') - middleOf('.call-transcript-scroll');
    return Math.abs(distance) < 2;
  });
  expect(await button('Back to the current place').count()).toBe(0);
});

test('a phrase keeps the caret while it is saved, and what is typed last is saved on leaving', async () => {
  const [first] = SEGMENTS;
  if (!first) throw new Error('no phrase');
  const { page, button, calls } = await openCall(CALL);
  const phrase = page.getByRole('textbox', { name: 'You, 00:00' });
  await page.getByText('ship', { exact: true }).click();
  await page.keyboard.press('Home');
  await page.evaluate(
    saved => {
      scripted.answers['transcription.updateSegment'] = saved;
    },
    editSegment(first, 'So: Shall we ship it today'),
  );
  // It is saved whenever the hand rests, however slowly the test types.
  await stopClock(page);
  await page.keyboard.type('So: ');
  await page.clock.runFor(1000);
  await calls('transcription.updateSegment').toEqual([
    [CALL.id, 'seg-1', 'So: Shall we ship it today'],
  ]);
  await page.getByText(STALE).waitFor();
  await page.keyboard.type('now ');
  expect(await phrase.textContent()).toBe('So: now Shall we ship it today');
  await button('Calls').click();
  await calls('transcription.updateSegment').toHaveLength(2);
});

test('a phrase that could not be saved stays as it was typed, and is saved when asked for', async () => {
  const { page, button, calls } = await openCall(CALL);
  const phrase = page.getByRole('textbox', { name: 'You, 00:02' });
  await phrase.click();
  await stopClock(page);
  await page.keyboard.press('End');
  await page.keyboard.type(' then');
  await page.keyboard.press('Enter');
  await page.getByText('Not saved').waitFor();
  expect(await phrase.textContent()).toBe('Then tomorrow then');
  const third = SEGMENTS[2];
  if (!third) throw new Error('no phrase');
  await page.evaluate(
    saved => {
      scripted.answers['transcription.updateSegment'] = saved;
    },
    editSegment(third, 'Then tomorrow then'),
  );
  await button('Retry saving changes').click();
  await page.getByText('Saved', { exact: true }).waitFor();
  await calls('transcription.updateSegment').toHaveLength(2);
  expect(await phrase.locator('[data-word]').count()).toBe(3);
});

/** Phrases of twenty seconds, which outlast whatever a test does meanwhile. */
function slowly(segments: typeof SEGMENTS): typeof SEGMENTS {
  const slow = <Timed extends { readonly start: number; readonly end: number }>(timed: Timed) => ({
    ...timed,
    start: 20 * timed.start,
    end: 20 * timed.end,
  });
  return segments.map(segment => ({ ...slow(segment), words: segment.words.map(slow) }));
}
