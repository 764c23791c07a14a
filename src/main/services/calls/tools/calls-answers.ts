/**
 * What agents are told of the recorded calls: texts of a size that a model can read. Transcripts may come
 * from the disk, so whoever else waits has a turn after each call.
 */
import { setImmediate } from 'node:timers/promises';
import type { CallRecord, CallStatus } from '../../../../domain/calls/call-record.ts';
import type { CallSearchEntry, CallSearchMatch } from '../../../../domain/calls/call-search.ts';
import { clipText } from '../../../../domain/calls/call-summary.ts';
import { chaptersOf } from '../../../../domain/calls/chapters.ts';
import { clockOf } from '../../../../domain/calls/clock.ts';
import { localMinute } from '../../../../shared/local-time.ts';
import { onOneLine } from '../../../../shared/plain-text.ts';
import { EXPORT_TEXT, type ExportLanguage } from '../exports/export-texts.ts';
import {
  type ExportedCall,
  exportedCall,
  minutesOf,
  participantsOf,
  summaryOf,
} from '../exports/exported-call.ts';
import { type CallFilter, isWanted } from '../search/call-filter.ts';
import {
  CALLS_GET_DEFAULT,
  CALLS_LIST_DEFAULT,
  CALLS_TASKS_DEFAULT,
  type GetArguments,
  type ListArguments,
  type SearchArguments,
  type TasksArguments,
} from './calls-tools-schema.ts';

const GET_CHARS = 30_000;
const LEAD_CHARS = 240;

const STATUS: Readonly<Record<CallStatus, string>> = {
  recording: 'записывается',
  queued: 'в очереди на расшифровку',
  transcribing: 'расшифровывается',
  ready: 'расшифрован',
  failed: 'не расшифровался',
};

const PLACES: Readonly<Record<CallSearchMatch['field'], string>> = {
  title: '(название) ',
  summary: '(саммари) ',
  chapter: '(глава) ',
  segment: '',
};

type Records = readonly CallRecord[];

/** The days are local ones, and the last one counts to its end. */
export function filterOf({
  from,
  to,
  ...rest
}: Pick<ListArguments, 'from' | 'to' | 'app' | 'archived'>): CallFilter {
  return {
    ...rest,
    ...(from !== undefined && { from: midnight(from, 0) }),
    ...(to !== undefined && { to: midnight(to, 1) }),
  };
}

export function foundText(
  { query, archived }: SearchArguments,
  found: readonly CallSearchEntry[],
): string {
  if (found.length === 0) {
    return `Звонков по запросу «${query}» не найдено${archived ? '' : ' (архив не просматривался)'}.`;
  }
  const lines = [`Найдено звонков: ${found.length}. Подробнее — calls_get с id звонка.`];
  for (const { hits, total, callId, ...call } of found) {
    lines.push('', headline({ id: callId, ...call }), ...hits.map(hitLine));
    if (total > hits.length) lines.push(`  …и ещё совпадений: ${total - hits.length}`);
  }
  return lines.join('\n');
}

export async function listText(
  records: Records,
  given: ListArguments,
  language: ExportLanguage,
): Promise<string> {
  const { offset = 0, limit = CALLS_LIST_DEFAULT } = given;
  const calls = wantedCalls(records, given);
  const page = calls.slice(offset, offset + limit);
  if (calls.length === 0) return 'Звонков нет.';
  if (page.length === 0) return `Звонков после ${offset} нет (всего ${calls.length}).`;
  const end = offset + page.length;
  const lines = [`Звонки ${offset + 1}–${end} из ${calls.length}, новые сверху:`];
  for (const call of page) {
    lines.push('', headline(call), ...aboutCall(call, language));
    await setImmediate();
  }
  if (end < calls.length) lines.push('', `Дальше: offset=${end}.`);
  return lines.join('\n');
}

export function callText(records: Records, given: GetArguments, language: ExportLanguage): string {
  const { id, part = 'all', archived } = given;
  const call = records.find(record => record.id === id);
  if (!call || !isWanted(call, { archived })) {
    return `Звонка ${id} нет. Найдите id через calls_search или calls_list.`;
  }
  if (call.status !== 'ready') {
    return `${headline(call)}\nЗвонок ${STATUS[call.status]}: текста пока нет.`;
  }
  const exported = exportedCall(call, language);
  const participants = participantsOf(exported).join(', ');
  const lines = [headline(call), ...(participants ? [`Участники: ${participants}`] : [])];
  if (part !== 'transcript') lines.push('', ...summaryLines(exported), ...chapterLines(call));
  if (part !== 'summary') lines.push('', ...transcriptLines(exported, given, lines));
  return lines.join('\n');
}

/** Tasks by default, newest call first. */
export async function tasksText(
  records: Records,
  given: TasksArguments,
  language: ExportLanguage,
): Promise<string> {
  const { kind = 'tasks', limit = CALLS_TASKS_DEFAULT, from, to } = given;
  const name = EXPORT_TEXT.ru.sections[kind];
  const lines: string[] = [];
  let count = 0;
  for (const call of wantedCalls(records, given)) {
    if (count === limit) break;
    if (call.status !== 'ready') continue;
    const sections = summaryOf(exportedCall(call, language))?.sections ?? [];
    const items = sections.find(({ section }) => section === kind)?.items ?? [];
    if (items.length === 0) continue;
    const shown = items.slice(0, limit - count);
    count += shown.length;
    lines.push('', headline(call));
    for (const { text, segmentId } of shown) {
      const start = call.segments.find(segment => segment.id === segmentId)?.start;
      lines.push(`- ${text}${start === undefined ? '' : ` [${clockOf(start)}]`}`);
    }
    await setImmediate();
  }
  if (count === 0) {
    return `${name}: в саммари звонков${from || to ? ' за эти даты' : ''} ничего нет.`;
  }
  if (count === limit) {
    lines.push('', `Показаны первые ${limit}; сузьте даты или поднимите limit.`);
  }
  const first = `${name} из саммари звонков (${count}), новые звонки сверху. Отметок о выполнении у задач нет.`;
  return [first, ...lines].join('\n');
}

function wantedCalls(records: Records, given: Parameters<typeof filterOf>[0]): Records {
  const filter = filterOf(given);
  return records
    .filter(call => isWanted(call, filter))
    .sort((one, other) => other.startedAt - one.startedAt);
}

function headline({
  id,
  title,
  startedAt,
  durationSec,
  appName,
  archived,
}: Pick<
  CallRecord,
  'id' | 'title' | 'startedAt' | 'durationSec' | 'appName' | 'archived'
>): string {
  const about = [
    `[${id}] «${title || 'Без названия'}»`,
    localMinute(startedAt),
    `${minutesOf(durationSec)} мин`,
    ...(appName ? [appName] : []),
    ...(archived ? ['в архиве'] : []),
  ];
  return about.join(' · ');
}

function hitLine({ field, start, speakerName, snippet, ranges }: CallSearchMatch): string {
  const time = start === null ? '' : `[${clockOf(start)}] `;
  const speaker = speakerName === undefined ? '' : `${speakerName}: `;
  let text = '';
  let done = 0;
  for (const [from, to] of ranges) {
    text += `${snippet.slice(done, from)}**${snippet.slice(from, to)}**`;
    done = to;
  }
  return `  ${time}${PLACES[field]}${speaker}${text}${snippet.slice(done)}`;
}

function aboutCall(call: CallRecord, language: ExportLanguage): readonly string[] {
  if (call.status !== 'ready') return [`  ${STATUS[call.status]}`];
  const exported = exportedCall(call, language);
  const participants = participantsOf(exported).join(', ');
  const lead = summaryOf(exported)?.lead;
  return [
    ...(participants ? [`  Участники: ${participants}`] : []),
    ...(lead === undefined ? [] : [`  Саммари: ${clipText(lead, LEAD_CHARS)}`]),
  ];
}

function summaryLines(exported: ExportedCall): readonly string[] {
  const summary = summaryOf(exported);
  if (!summary) return ['Саммари нет.'];
  return [
    `Саммари${summary.isStale ? ' (расшифровку правили после него)' : ''}:`,
    summary.lead,
    ...summary.sections.flatMap(({ name, items }) => [
      `${name}:`,
      ...items.map(({ text }) => `- ${text}`),
    ]),
  ];
}

function chapterLines({ chapters, segments }: CallRecord): readonly string[] {
  const lines = chaptersOf(chapters, segments).map(
    ({ start, title, summary }) =>
      `- [${clockOf(start)}] ${title}${summary ? ` — ${summary}` : ''}`,
  );
  return lines.length === 0 ? [] : ['', 'Главы:', ...lines];
}

/** As many phrases as there is room for after the lines before, and at least one. */
function transcriptLines(
  { call, label }: ExportedCall,
  {
    fromSec = 0,
    toSec = Number.POSITIVE_INFINITY,
    offset = 0,
    limit = CALLS_GET_DEFAULT,
  }: GetArguments,
  before: readonly string[],
): readonly string[] {
  const range = call.segments.filter(({ start }) => start >= fromSec && start < toSec);
  const lines = [`Расшифровка (реплик в диапазоне: ${range.length}):`];
  if (range.length === 0) return [...lines, '(в этом диапазоне реплик нет)'];
  let length = [...before, '', ...lines].join('\n').length;
  for (const { start, speaker, text } of range.slice(offset, offset + limit)) {
    const phrase = `[${clockOf(start)}] ${label(speaker)}: ${onOneLine(text)}`;
    length += phrase.length + 1;
    if (length > GET_CHARS && lines.length > 1) break;
    lines.push(phrase);
  }
  const end = offset + lines.length - 1;
  if (end > offset && end < range.length) {
    lines.push(
      '',
      `Показаны реплики ${offset + 1}–${end} из ${range.length}. Дальше: offset=${end}.`,
    );
  }
  return lines;
}

/** That begins the given day, or one some days later. */
function midnight(day: string, later: number): number {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number);
  return new Date(year, month - 1, date + later).getTime();
}
