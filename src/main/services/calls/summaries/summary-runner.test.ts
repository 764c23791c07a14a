import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { callRecord, readyDigest, transcript } from '../../../../../test/support/records/calls.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { transcriptHash } from '../../../../domain/calls/call-digest.ts';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import { speakerLabel } from '../../../../domain/calls/speakers.ts';
import type { TranscriptSegment } from '../../../../domain/calls/transcript.ts';
import { RouterError } from '../../router/router-error.ts';
import { CallStore } from '../store/call-store.ts';
import { SummaryRunner } from './summary-runner.ts';

const SEGMENTS = transcript(
  'me: We agreed on the blue logo',
  's1: I will send the contract on Friday',
  'me: Who pays for the printing',
);
const FACTS = JSON.stringify({
  kind: 'client',
  facts: [
    { type: 'decision', text: 'The logo is blue', quote: 'agreed on the blue logo', line: 1 },
    { type: 'decision', text: 'The logo is red', quote: 'agreed on the red banner', line: 1 },
    {
      type: 'action_item',
      text: 'Send the contract',
      quote: 'I will send the contract',
      line: 2,
      owner: 's1',
      due: 'Friday',
    },
    {
      type: 'open_question',
      text: 'Who pays?',
      quote: 'Who pays',
      line: 3,
      clarify: 'Whose budget?',
    },
    { type: 'key_point', text: 'Printing', quote: 'pays for the printing', line: 3 },
  ],
});
const TEXT = `Here it is: {"lead": "They spoke about the logo.", "items": [
  {"fact": "f2", "text": "Anna sends the contract"}, {"fact": "f9", "text": "Nothing"}]}`;

test('a summary tells what was said, and a quote that nobody said leaves no trace', async () => {
  const { runner, store, add, answers } = await runnerOf();
  const id = add();
  runner.run(id, null, null);
  expect(runner.busy(id)).toBe(true);
  expect(store.get(id)?.digest).toMatchObject({ status: 'generating', stage: 'facts' });
  answers.facts.resolve(FACTS);
  await vi.waitFor(() => expect(store.get(id)?.digest).toMatchObject({ stage: 'text' }));
  answers.text.resolve(TEXT);
  await vi.waitFor(() => expect(runner.busy(id)).toBe(false));

  expect(store.get(id)?.digest).toMatchObject({
    status: 'ready',
    modelId: 'usual',
    sourceHash: transcriptHash(SEGMENTS),
    digest: {
      lead: 'They spoke about the logo.',
      kind: 'client',
      decisions: [{ text: 'The logo is blue', speaker: 'me', segmentId: 'seg-1' }],
      tasks: [{ text: 'Anna sends the contract', owner: 's1', speaker: 's1', due: 'Friday' }],
      questions: [{ text: 'Who pays?', clarify: 'Whose budget?' }],
      highlights: [],
      risks: [],
    },
  });
  expect(JSON.stringify(store.get(id)?.digest)).not.toContain('red');
});

test('what the model has written so far is shown now and then, and never stored', async () => {
  const clock = { now: 0 };
  const { runner, store, add, answers, asked, stored } = await runnerOf(() => clock.now);
  const id = add();
  runner.run(id, null, { modelId: 'picked', reasoningEffort: 'high' });
  answers.facts.resolve(FACTS);
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  expect(asked).toMatchObject([
    { modelId: 'picked', reasoningEffort: 'high' },
    { modelId: 'picked' },
  ]);
  const draft = (text: string, now: number) => {
    clock.now = now;
    asked[1]?.onText?.(text);
    return Object(store.get(id)?.digest).draft;
  };
  expect(draft('{"le', 0)).toBeUndefined();
  expect(draft('{"lead": "They \\u04', 10)).toMatchObject({ lead: 'They', decisions: [] });
  const more = '{"lead": "They said \\"no\\"", "items": [{"fact": "f1", "text": "Blue\\\\u0';
  expect(draft(more, 600)).toMatchObject({ lead: 'They' });
  const shown = { lead: 'They said "no"', decisions: [{ text: 'Blue\\u0' }], tasks: [] };
  expect(draft(more, 710)).toMatchObject(shown);
  expect(stored(id).digest).toMatchObject({ stage: 'text', chosen: true, reasoningEffort: 'high' });
  expect(stored(id).digest).not.toHaveProperty('draft');
});

test.each<[string, string | Error, string]>([
  ['an answer without facts', 'Sorry, I can not do that', 'digest-invalid'],
  ['no money', new RouterError('invalid', 'No balance', { status: 402 }), 'server-balance'],
])('after %s the earlier summary stays', async (_, answer, error) => {
  const { runner, store, add, answers } = await runnerOf();
  const previous = readyDigest('Earlier');
  const id = add({ digest: previous });
  runner.run(id, previous, null);
  if (typeof answer === 'string') answers.facts.resolve(answer);
  else answers.facts.reject(answer);
  await vi.waitFor(() => expect(runner.busy(id)).toBe(false));
  expect(store.get(id)?.digest).toEqual({ status: 'failed', error, modelId: 'usual', previous });
});

test.each(['dropped', 'closing'] as const)(
  'an answer for a call that is %s changes nothing',
  async end => {
    const { runner, store, add, answers, state } = await runnerOf();
    const id = add();
    runner.run(id, null, null);
    if (end === 'dropped') runner.drop(id);
    else state.isClosing = true;
    answers.facts.resolve('none');
    await vi.waitFor(() => expect(state.lines).toHaveLength(1));
    expect(store.get(id)?.digest).toMatchObject({ status: 'generating', stage: 'facts' });
  },
);

test('a long call has chapters, also where its summary is no good', async () => {
  const { runner, store, add, answers } = await runnerOf();
  const segments = longCall(20);
  const id = add({ segments });
  runner.run(id, null, null);
  const chapter = (line: number, quote: string, title: string) => ({
    line,
    quote,
    title,
    summary: null,
  });
  const chapters = [
    chapter(9, 'phrase 11', 'Two lines on'),
    chapter(3, 'phrase 3', 'Greeting'),
    chapter(12, 'phrase 10', 'Two lines back'),
    chapter(12, 'phrase 12', 'Too soon'),
    chapter(15, 'phrase 15', '—'),
    chapter(18, 'phrase 18', 'End'),
  ];
  answers.chapters.resolve(JSON.stringify({ chapters }));
  answers.facts.resolve('none');
  await vi.waitFor(() => expect(runner.busy(id)).toBe(false));
  expect(store.get(id)?.digest).toMatchObject({ status: 'failed', error: 'digest-invalid' });
  expect(store.get(id)?.chapters?.chapters).toEqual([
    { id: 'c1', title: 'Greeting', segmentId: 'seg-1', start: 0, summary: null },
    { id: 'c2', title: 'Two lines on', segmentId: 'seg-11', start: 300, summary: null },
    { id: 'c3', title: 'End', segmentId: 'seg-18', start: 510, summary: null },
  ]);
});

/** A phrase every half a minute. */
function longCall(phrases: number): readonly TranscriptSegment[] {
  const texts = Array.from({ length: phrases }, (_, index) => `me: This is phrase ${index + 1}`);
  return transcript(...texts).map((segment, index) => {
    const start = index * 30;
    return { ...segment, start, end: start + 20 };
  });
}

async function runnerOf(now: () => number = Date.now) {
  const state = { isClosing: false, lines: [] as string[] };
  const part = {
    log: (line: string) => state.lines.push(line),
    now,
    closing: () => state.isClosing,
  };
  const dir = temporaryFolder();
  const store = await CallStore.open({ ...part, dir, emit() {} });
  const answers = {
    facts: Promise.withResolvers<string>(),
    text: Promise.withResolvers<string>(),
    chapters: Promise.withResolvers<string>(),
  };
  const asked: Parameters<ConstructorParameters<typeof SummaryRunner>[0]['ask']>[0][] = [];
  const runner = new SummaryRunner({
    ...part,
    store,
    defaultModel: () => 'usual',
    ask(question) {
      asked.push(question);
      if (question.system.includes('chapters')) return answers.chapters.promise;
      return question.user.startsWith('[1]') ? answers.facts.promise : answers.text.promise;
    },
    label: speakers => speakerLabel(speakers, 'en'),
  });
  const add = (fields: Partial<CallRecord> = {}) => {
    const call = callRecord({ status: 'ready', segments: SEGMENTS, ...fields });
    store.createDir(call.id);
    store.put(call);
    return call.id;
  };
  const stored = (id: string) =>
    JSON.parse(readFileSync(join(dir, 'calls', id, 'call.json'), 'utf8'));
  return { runner, store, add, answers, asked, state, stored };
}
