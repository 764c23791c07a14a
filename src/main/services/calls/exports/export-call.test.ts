import { execFile } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { callRecord, readyDigest, transcript } from '../../../../../test/support/records/calls.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { CallExportFormat } from '../../../../domain/calls/call-exports.ts';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import { exportCall } from './export-call.ts';

const MARKDOWN = `# План \\*на\\* год

Zoom · 5 марта 2026 г. в 12:30 · 2 мин

Участники: Вы, Анна

## Саммари

> Расшифровку правили после саммари — оно может не совпадать с текстом.

Обсудили план.

### Риски

- Сроки (Анна)

### Задачи

- Смета — ответственный: Вы; срок: без срока
- Договор — ответственный: Отдел продаж; срок: пятница

### Открытые вопросы

- Кто платит? — уточнить у участников: Чей бюджет?

## Главы

- **00:00** Начало
- **1:01:01** Итоги — Что решили

## Расшифровка

**Вы** [00:00]: \\- да \\[почти\\]

**Анна** [00:01]: 12\\. марта <!-- -->
`.replace('<!-- -->', '\\<b\\>');

const CALL = callRecord({
  status: 'ready',
  title: 'План *на* год',
  appName: 'Zoom',
  startedAt: Date.parse('2026-03-05T09:30:00Z'),
  updatedAt: Date.parse('2026-03-05T10:00:00Z'),
  durationSec: 90,
  speakers: [
    { id: 'me', name: null },
    { id: 's1', name: 'Анна' },
  ],
  segments: transcript('me: - да [почти]', 's1: 12. марта <b>'),
  digest: {
    ...readyDigest(''),
    digest: {
      lead: 'Обсудили план.',
      order: ['risks'],
      highlights: [],
      decisions: [],
      tasks: [
        { text: 'Смета', speaker: 'me', segmentId: null },
        { text: 'Договор', speaker: 'me', segmentId: null, owner: 'Отдел продаж', due: 'пятница' },
      ],
      questions: [{ text: 'Кто платит?', speaker: null, segmentId: null, clarify: 'Чей бюджет?' }],
      risks: [{ text: 'Сроки', speaker: 's1', segmentId: null }],
    },
  },
  chapters: {
    chapters: [
      { id: 'c1', title: 'Итоги', segmentId: 'gone', start: 3661, summary: 'Что решили' },
      { id: 'c2', title: 'Начало', segmentId: 'seg-1', start: 9000, summary: null },
    ],
    modelId: 'model',
    createdAt: 1000,
    sourceHash: '',
  },
});

test('a call is written as Markdown in which its words mean nothing but themselves', async () => {
  const { name, data } = await exportCall(CALL, 'md', 'Europe/Moscow', 'ru');
  expect(name).toBe('План на год.md');
  expect(data).toBe(MARKDOWN);
});

test('subtitles name who begins to speak, fit in two lines and never overlap', async () => {
  const long =
    'one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen';
  const [first, second, third] = transcript(`s1: ${long}`, 's1: Yes', 'me: A & B');
  const segments = [
    { ...first, words: [], start: 3600, end: 3610 },
    { ...second, words: [{ text: 'Yes', start: 3610, end: 3610.1 }], start: 3610 },
    { ...third, words: [{ text: 'A & B', start: 3610.25, end: 3611 }], start: 3610.25 },
  ] as CallRecord['segments'];
  const call = { ...CALL, segments };
  expect((await exportCall(call, 'srt', null, 'en')).data).toBe(`1
01:00:00,000 --> 01:00:06,667
Анна: one two three four five six seven
eight nine ten

2
01:00:06,667 --> 01:00:10,000
eleven twelve thirteen fourteen fifteen

3
01:00:10,000 --> 01:00:10,250
Yes

4
01:00:10,250 --> 01:00:11,000
You: A & B
`);
  const { data } = await exportCall(call, 'vtt', null, 'en');
  expect(String(data).startsWith('WEBVTT\n\n01:00:00.000 --> 01:00:06.667\n<v Анна>one two')).toBe(
    true,
  );
  expect(String(data).endsWith('\n\n01:00:10.250 --> 01:00:11.000\n<v You>A &amp; B\n')).toBe(true);
});

test('the same call gives the same Word document, which others can read', async () => {
  const segments = transcript('me: Tom & "Ann" <3\u0001 \ud800👍');
  const call = { ...CALL, segments };
  const { name, data } = await exportCall(call, 'docx', 'Europe/Moscow', 'ru');
  expect(await exportCall({ ...call }, 'docx', 'Europe/Moscow', 'ru')).toEqual({ name, data });

  const file = join(temporaryFolder(), name);
  writeFileSync(file, data);
  const script = `import docx, sys, zipfile
assert zipfile.ZipFile(sys.argv[1]).testzip() is None
for line in docx.Document(sys.argv[1]).paragraphs: print(line.style.name + '|' + line.text)`;
  const { stdout } = await promisify(execFile)('/usr/bin/python3', [
    '-X',
    'utf8',
    '-c',
    script,
    file,
  ]);
  expect(stdout.split('\n').slice(0, 9)).toEqual([
    'Title|План *на* год',
    'Normal|Zoom · 5 марта 2026 г. в 12:30 · 2 мин',
    'Normal|Участники: Вы',
    'Heading 1|Саммари',
    'Normal|Расшифровку правили после саммари — оно может не совпадать с текстом.',
    'Normal|Обсудили план.',
    'Heading 2|Риски',
    'List Bullet|•\u00a0Сроки (Анна)',
    'Heading 2|Задачи',
  ]);
  expect(stdout.trimEnd().split('\n').at(-1)).toBe('Normal|Вы  00:00  Tom & "Ann" <3 👍');
});

test.each<[string, Partial<CallRecord>, CallExportFormat, string]>([
  ['is being recorded', { status: 'recording' }, 'md', 'call-recording'],
  ['has no text yet', { status: 'failed' }, 'md', 'call-busy'],
  ['has nothing to show under a picture', { segments: [] }, 'vtt', 'export-empty'],
])('a call that %s is refused', async (_, fields, format, reason) => {
  await expect(exportCall({ ...CALL, ...fields }, format, null, 'ru')).rejects.toThrow(reason);
});

test('a call without a name and without words can still be kept', async () => {
  const call = callRecord({ status: 'ready', appName: 'Zoom' });
  const { name, data } = await exportCall(call, 'md', 'No/Where', 'en');
  expect(name).toBe('call.md');
  expect(data).toMatch(/^# Call · Zoom\n\nZoom · 1 January 1970 at .* · 1 min\n$/);
});
