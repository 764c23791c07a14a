import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { expect, test } from 'vitest';
import { callRecord, readyDigest, transcript } from '../../../../../test/support/records/calls.ts';
import { transcriptHash } from '../../../../domain/calls/call-digest.ts';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import { CallLibrary } from '../library/call-library.ts';
import { type CallsToolsOptions, registerCallsTools } from './register-calls-tools.ts';

const segments = transcript('me: Мы договорились', 's1: Смету пришлю завтра');
const tasks = ['Подготовить смету', 'Позвонить в банк'].map(text => ({
  text,
  speaker: 'me',
  segmentId: 'seg-2',
}));
const BUDGET = callRecord({
  status: 'ready',
  title: 'Смета',
  appName: 'Zoom',
  startedAt: new Date(2024, 4, 31, 23, 59).getTime(),
  durationSec: 100,
  speakers: [{ id: 's1', name: 'Анна' }],
  segments,
  digest: {
    ...readyDigest(''),
    sourceHash: transcriptHash(segments),
    digest: { lead: 'О смете.', highlights: [], decisions: [], questions: [], tasks },
  },
  chapters: {
    chapters: [{ id: 'c1', title: 'Начало', segmentId: 'seg-1', start: 0, summary: 'Привет' }],
    modelId: 'model',
    createdAt: 1,
    sourceHash: '',
  },
});
const WAITING = callRecord({ startedAt: new Date(2024, 5, 1, 0, 0).getTime() });
const ARCHIVED = { ...BUDGET, id: callRecord({}).id, archived: true, startedAt: 5000 };
const CALLS = [BUDGET, WAITING, ARCHIVED];

const HEADLINE = `[${BUDGET.id}] «Смета» · 2024-05-31 23:59 · 2 мин · Zoom`;
const WAITING_HEADLINE = `[${WAITING.id}] «Без названия» · 2024-06-01 00:00 · 1 мин`;

test.each<[string, object, string]>([
  [
    'calls_search',
    { query: 'договор' },
    `Найдено звонков: 1. Подробнее — calls_get с id звонка.

${HEADLINE}
  [00:00] Вы: Мы **договор**ились`,
  ],
  [
    'calls_search',
    { query: 'смет', speaker: 'анна' },
    `Найдено звонков: 1. Подробнее — calls_get с id звонка.

${HEADLINE}
  [00:01] Анна: **Смет**у пришлю завтра`,
  ],
  [
    'calls_search',
    { query: 'договор', to: '2024-05-30' },
    'Звонков по запросу «договор» не найдено (архив не просматривался).',
  ],
  [
    'calls_list',
    { from: '2024-05-31', limit: 1 },
    `Звонки 1–1 из 2, новые сверху:

${WAITING_HEADLINE}
  в очереди на расшифровку

Дальше: offset=1.`,
  ],
  [
    'calls_list',
    { to: '2024-05-31', app: 'zoom' },
    `Звонки 1–1 из 1, новые сверху:

${HEADLINE}
  Участники: Вы, Анна
  Саммари: О смете.`,
  ],
  ['calls_list', { offset: 2 }, 'Звонков после 2 нет (всего 2).'],
  [
    'calls_get',
    { id: BUDGET.id, fromSec: 1 },
    `${HEADLINE}
Участники: Вы, Анна

Саммари:
О смете.
Задачи:
- Подготовить смету — ответственный: Вы; срок: без срока
- Позвонить в банк — ответственный: Вы; срок: без срока

Главы:
- [00:00] Начало — Привет

Расшифровка (реплик в диапазоне: 1):
[00:01] Анна: Смету пришлю завтра`,
  ],
  [
    'calls_get',
    { id: BUDGET.id, part: 'transcript', limit: 1 },
    `${HEADLINE}
Участники: Вы, Анна

Расшифровка (реплик в диапазоне: 2):
[00:00] Вы: Мы договорились

Показаны реплики 1–1 из 2. Дальше: offset=1.`,
  ],
  [
    'calls_get',
    { id: WAITING.id },
    `${WAITING_HEADLINE}\nЗвонок в очереди на расшифровку: текста пока нет.`,
  ],
  [
    'calls_get',
    { id: ARCHIVED.id },
    `Звонка ${ARCHIVED.id} нет. Найдите id через calls_search или calls_list.`,
  ],
  [
    'calls_tasks',
    { archived: true, limit: 3 },
    `Задачи из саммари звонков (3), новые звонки сверху. Отметок о выполнении у задач нет.

${HEADLINE}
- Подготовить смету — ответственный: Вы; срок: без срока [00:01]
- Позвонить в банк — ответственный: Вы; срок: без срока [00:01]

[${ARCHIVED.id}] «Смета» · 1970-01-01 ${clock(5000)} · 2 мин · Zoom · в архиве
- Подготовить смету — ответственный: Вы; срок: без срока [00:01]

Показаны первые 3; сузьте даты или поднимите limit.`,
  ],
  [
    'calls_tasks',
    { kind: 'risks', from: '2024-01-01' },
    'Риски: в саммари звонков за эти даты ничего нет.',
  ],
])('%s %j', async (tool, args, text) => {
  const { call } = await agentWithTools();
  expect(await call(tool, args)).toEqual({ text });
});

test('an answer about a long call stays short, and always has a phrase', async () => {
  const long = transcript(
    `me: ${'а'.repeat(40_000)}`,
    ...Array(900).fill(`s1: ${'б'.repeat(200)}`),
  );
  const { call } = await agentWithTools([{ ...BUDGET, segments: long }]);
  const first = await call('calls_get', { id: BUDGET.id, part: 'transcript' });
  expect(first.text).toMatch(/ Дальше: offset=1\.$/);
  const next = await call('calls_get', {
    id: BUDGET.id,
    part: 'transcript',
    offset: 1,
    limit: 300,
  });
  expect(next.text.length).toBeLessThan(30_100);
  expect(next.text).toMatch(/Показаны реплики 2–1\d\d из 901/);
});

test('an agent that may only read files learns nothing', async () => {
  const { call } = await agentWithTools(CALLS, { allowed: () => false });
  expect(await call('calls_list', {})).toEqual({
    text: 'Звонки недоступны для этой задачи: они есть только у задач этого компьютера.',
    isError: true,
  });
});

function clock(time: number): string {
  const date = new Date(time);
  return [date.getHours(), date.getMinutes()].map(part => `${part}`.padStart(2, '0')).join(':');
}

/** Calls the tools as an engine does. */
async function agentWithTools(
  calls: readonly CallRecord[] = CALLS,
  options: Partial<CallsToolsOptions> = {},
) {
  const language = () => 'ru' as const;
  const call = () => BUDGET;
  const library = new CallLibrary({ records: () => calls, call, language, log: () => {} });
  const server = new McpServer({ name: 'host', version: '1' });
  registerCallsTools(server, 'session', {
    library: async () => library,
    language,
    chat: async () => 'chat',
    allowed: () => true,
    log: () => {},
    ...options,
  });
  const client = new Client({ name: 'engine', version: '1' });
  const [near, far] = InMemoryTransport.createLinkedPair();
  await Promise.all([server.connect(far), client.connect(near)]);
  return {
    async call(name: string, args: object) {
      const { content, isError } = await client.callTool({ name, arguments: { ...args } });
      const [{ text = '' } = {}] = content as readonly { readonly text: string }[];
      return { text, ...(isError === true && { isError }) };
    },
  };
}
