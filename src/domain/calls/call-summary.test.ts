import { expect, test } from 'vitest';
import { callRecord, readyDigest, transcript } from '../../../test/support/records/calls.ts';
import { transcriptHash } from './call-digest.ts';
import type { CallRecord } from './call-record.ts';
import { summaryOf } from './call-summary.ts';
import { fallbackTitle, titlePrompt } from './call-titles.ts';
import { speakerLabel } from './speakers.ts';

test.each<[string, Partial<CallRecord>, string | null]>([
  [
    'the first sentence of its summary',
    { digest: readyDigest('Costs rise by 2.5 %. Why?\nMore.') },
    'Costs rise by 2.5 %.',
  ],
  [
    'the summary before a failed one',
    { digest: { status: 'failed', error: 'x', modelId: null, previous: readyDigest('Plans') } },
    'Plans',
  ],
  [
    'the first phrase that says something',
    { segments: transcript('me: Hi', 's1: Hi there', 's1: We have to talk') },
    'We have to talk',
  ],
  [
    'the first phrase where all are short',
    { segments: transcript('me: ', 's1: Hi', 'me: Bye') },
    'Hi',
  ],
  ['nothing where nothing was said', {}, null],
])('the row of a call shows %s', (_, fields, snippet) => {
  expect(summaryOf(callRecord(fields)).snippet).toBe(snippet);
});

test('a summary is out of date once somebody else said it, not once it was said at another time', () => {
  const hash = transcriptHash(transcript('me: Да 👍'));
  const [phrase] = transcript('me:  Да 👍 ');
  expect(transcriptHash([{ ...phrase, text: ' Да 👍 ', start: 7, words: [] } as never])).toBe(hash);
  expect(transcriptHash(transcript('s1: Да 👍'))).not.toBe(hash);
  expect(transcriptHash([])).toBe('811c9dc5');
});

test.each([
  [
    'Zoom',
    ['me: Привет всем.', 's1: Да, слышно. давайте обсудим бюджет на март.'],
    'Zoom · Давайте обсудим бюджет на март',
  ],
  [null, ['me: Hello everyone, can you hear me?', 's1: Yes.'], null],
])('without a model a call in %s is named by its first real phrase', (app, phrases, title) => {
  expect(fallbackTitle(app, transcript(...phrases))).toBe(title);
});

test('a model is asked for a title in the language of the call, and reads only its beginning', () => {
  const long = transcript(...new Array(30).fill(`me: ${'word '.repeat(40).trim()}`));
  const prompt = titlePrompt(long, 'ru');
  expect(prompt).toContain('in Russian.');
  expect(prompt.split('\n\n')[1]?.length).toBeLessThanOrEqual(2000);
  expect(titlePrompt(long, null)).toContain('in the language of the conversation.');
});

test('speakers without a name of their own get a number', () => {
  const speakers = ['me', 'r1', 's1'].map(id => ({ id, name: id === 's1' ? ' ' : null }));
  const label = speakerLabel(speakers, 'en');
  expect(['me', 'r2', 's1', 'x'].map(label)).toEqual([
    'You',
    'In the room 2',
    'Speaker 1',
    'Speaker 3',
  ]);
  expect(speakerLabel([{ id: 's1', name: ' Ann ' }], 'ru')('s1')).toBe('Ann');
});
