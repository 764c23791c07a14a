import { expect, test } from 'vitest';
import { callRecord, readyDigest, transcript } from '../../../../../test/support/records/calls.ts';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import { speakerLabel } from '../../../../domain/calls/speakers.ts';
import { CallSearchIndex, type CallSearchOptions } from './call-search-index.ts';

const DAY = 86_400_000;

const CALLS: readonly Partial<CallRecord>[] = [
  {
    title: 'Смета',
    appId: 'zoom',
    appName: 'Zoom',
    startedAt: DAY,
    speakers: [{ id: 's1', name: 'Анна' }],
    segments: transcript('me: Мы обо всём договорились, шлю e-mail', 's1: Ёлка будет в пятницу'),
  },
  {
    title: 'Про бюджет',
    startedAt: 2 * DAY,
    segments: transcript('me: Бюджет на ёлку', 's1: Подоговорились', 'me: бюджетные места'),
  },
  { title: 'Бюджет года', startedAt: 3 * DAY, archived: true },
  { title: 'Бюджет идёт', startedAt: 4 * DAY, status: 'recording' },
  {
    title: null,
    startedAt: 5 * DAY,
    segments: transcript('me: Итак', 's1: Итог есть'),
    digest: {
      ...readyDigest('Решили про бюджет.'),
      digest: {
        ...readyDigest('Решили про бюджет.').digest,
        tasks: [{ text: 'Собрать подписи', speaker: 'me', segmentId: 'seg-2' }],
      },
    },
  },
];

test.each<[string, string, CallSearchOptions, readonly number[]]>([
  ['words by their beginning, and never by their middle', 'договор', {}, [0]],
  ['«ё» as «е»', 'ЕЛК', {}, [1, 0]],
  ['a hyphen between words', 'mail E', {}, [0]],
  ['words that stand in different places', 'смета пятницу', {}, [0]],
  ['no call that lacks a word', 'смета бюджет', {}, []],
  ['titles first, then summaries', 'бюджет', {}, [1, 4]],
  ['the archive when asked', 'бюджет', { archived: true }, [1, 2, 4]],
  ['only some days', 'бюджет', { from: 2 * DAY, to: 5 * DAY }, [1]],
  ['only an app', 'в', { app: 'Zo' }, [0]],
  ['only what somebody said', 'пятницу', { speaker: 'анн' }, [0]],
  ['nothing that somebody else said', 'договорились', { speaker: 'анн' }, []],
  ['nothing for no words', ' ?! ', {}, []],
])('a search finds %s', (_, query, options, found) => {
  const { calls, index } = indexed();
  const ids = index.search(query, options).map(({ callId }) => callId);
  expect(ids.map(id => calls.findIndex(call => call.id === id))).toEqual(found);
});

test('a hit tells who said it and when, and marks what matches', () => {
  const { index } = indexed();
  const [entry] = index.search('ел', {});
  expect(entry?.hits).toEqual([
    {
      field: 'segment',
      segmentId: 'seg-1',
      start: 0,
      speaker: 'me',
      speakerName: 'Вы',
      snippet: 'Бюджет на ёлку',
      ranges: [[10, 12]],
    },
  ]);
  const [task] = index.search('подписи', {});
  expect(task?.hits).toMatchObject([{ field: 'summary', segmentId: 'seg-2', start: 1 }]);
});

test('a call whose transcript is gone from the disk keeps no other from being found', () => {
  const { calls, index } = indexed();
  const gone: CallRecord = {
    ...callRecord({ title: 'Бюджет', status: 'ready' }),
    get segments(): never {
      throw new Error('ENOENT');
    },
  };
  index.sync([gone, ...calls]);
  expect(index.search('бюджет', {})).toHaveLength(2);
});

test('a long phrase is cut between words around the first match', () => {
  const words = Array.from({ length: 60 }, (_, number) => `word${number}`);
  const call = callRecord({ status: 'ready', segments: transcript(`me: ${words.join('  ')}`) });
  const index = new CallSearchIndex(
    () => id => id,
    () => {},
  );
  index.set(call);
  const [hit] = index.search('word30 word33', { snippetChars: 60 })[0]?.hits ?? [];
  expect(hit?.snippet).toBe('…word27 word28 word29 word30 word31 word32 word33 word34…');
  expect(hit?.ranges.map(range => hit.snippet.slice(...range))).toEqual(['word30', 'word33']);
});

test('an edited, renamed or removed call is found as it is now', () => {
  const { calls, index } = indexed();
  const [first, second] = calls as [CallRecord, CallRecord];
  index.sync([
    { ...first, title: 'Ремонт' },
    { ...second, archived: true },
  ]);
  expect(index.search('ремонт', {})).toHaveLength(1);
  expect(index.search('смета', {})).toEqual([]);
  expect(index.search('бюджет', {})).toEqual([]);
});

function indexed() {
  const calls = CALLS.map(fields => callRecord({ status: 'ready', ...fields }));
  const index = new CallSearchIndex(
    ({ speakers }) => speakerLabel(speakers, 'ru'),
    () => {},
  );
  index.sync(calls);
  return { calls, index };
}
