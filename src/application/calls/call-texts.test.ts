import { expect, test } from 'vitest';
import { callRecord, readyDigest, transcript } from '../../../test/support/records/calls.ts';
import { transcriptHash } from '../../domain/calls/call-digest.ts';
import type { CallSummary } from '../../domain/calls/call-summary.ts';
import { makeTranslator } from '../texts/translator.ts';
import { groupCallsByDay } from './call-days.ts';
import { discussionDocument } from './call-discussion.ts';
import {
  callAppLabel,
  callTitle,
  formatCallDate,
  formatCallDuration,
  formatGigabytes,
  languageDisplayName,
  speakerColor,
  speakerLabelText,
} from './call-texts.ts';

const ru = makeTranslator('ru');
const en = makeTranslator('en');

test.each([
  [0.2, '1 s'],
  [59.4, '59 s'],
  [89, '1 min'],
  [90, '2 min'],
  [3570, '1 h'],
  [3690, '1 h 2 min'],
])('a call of %s seconds lasts %s', (seconds, text) => {
  expect(formatCallDuration(en, seconds)).toBe(text);
});

test.each([
  [{ title: 'Plans', kind: 'meeting' }, 'Plans'],
  [{ kind: 'meeting', appId: 'zoom' }, 'Meeting'],
  [{ appId: 'import', appName: 'Импорт' }, 'Import call'],
  [{ appId: 'telemost', appName: 'Яндекс Телемост' }, 'Yandex Telemost call'],
  [{ appName: 'msedge' }, 'Edge call'],
  [{}, 'Call'],
] as const)('%j is called "%s"', (fields, title) => {
  expect(callTitle(en, callRecord(fields))).toBe(title);
});

test('names, sizes and dates follow the language', () => {
  expect(callAppLabel({ appId: null, appName: 'yandex' }, 'ru')).toBe('Яндекс Браузер');
  expect([ru, en].map(t => formatGigabytes(t, 250_000_000))).toEqual(['0,25 ГБ', '0.25 GB']);
  expect(formatGigabytes(en, 1_500_000_000)).toBe('1.5 GB');
  expect(languageDisplayName('en', 'ru')).toBe('Английский');
  expect(languageDisplayName('not a code', 'ru')).toBe('not a code');
  const day = new Date(2026, 1, 5).getTime();
  expect(formatCallDate(day, 'en', day)).toBe('February 5');
  expect(formatCallDate(day, 'en', new Date(2027, 0, 1).getTime())).toBe('February 5, 2026');
});

test('speakers without a name are numbered, and three colours take turns', () => {
  const speakers = ['me', 's1', 's2', 's3', 's4'].map(id => ({ id, name: null }));
  expect(speakerLabelText(ru, speakers, 's3')).toBe('Собеседник 3');
  expect(speakerLabelText(en, speakers, 'r2')).toBe('In the room 2');
  expect(speakers.map(({ id }) => speakerColor(speakers, id).slice(10, -1))).toEqual([
    'me',
    '1',
    '2',
    '3',
    '1',
  ]);
});

test('calls are grouped by local days, also over a day of another length', () => {
  const at = (day: number, hour: number) => new Date(2026, 2, day, hour).getTime();
  const calls = [at(28, 23), at(30, 1), at(29, 2), at(30, 9)].map(
    startedAt => callRecord({ startedAt }) as CallSummary,
  );
  const days = groupCallsByDay(calls, at(30, 12));
  expect(days.map(({ key, calls }) => [key, calls.map(call => call.startedAt)])).toEqual([
    ['today', [at(30, 9), at(30, 1)]],
    ['yesterday', [at(29, 2)]],
    ['date', [at(28, 23)]],
  ]);
});

test('a call is handed to an agent with its summary, unless that is stale', () => {
  const segments = transcript('me: Shall we *ship*?', 's1: Yes');
  const task = { text: 'Ship it', speaker: 's1', segmentId: null };
  const ready = readyDigest('We ship.');
  const digest = { ...ready, digest: { ...ready.digest, tasks: [task] } };
  const call = callRecord({
    title: 'Release',
    startedAt: new Date(2020, 0, 2, 9, 5).getTime(),
    speakers: [{ id: 's1', name: 'Ada' }],
    segments,
    digest: { ...digest, sourceHash: transcriptHash(segments) },
  });
  const said = '**You** [00:00]: Shall we *ship*?\n\n**Ada** [00:01]: Yes\n';
  const head = '# Release\n\nJanuary 2, 2020, 09:05 AM · 10 s\n\n';
  expect(discussionDocument(en, call)).toEqual({
    name: 'Release.md',
    text: `${head}## Summary\n\nWe ship.\n\nTasks:\n- Ship it — Owner: Ada; Due: no due date\n\n## Transcript\n\n${said}`,
  });
  expect(discussionDocument(en, { ...call, digest }).text).toBe(head + said);
});
