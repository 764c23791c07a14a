/** What stands in exported calls, and in what agents are told of them, besides the call's own words. */
import type { DigestSection } from '../../../../domain/calls/call-digest.ts';

const RUSSIAN = {
  summary: 'Саммари',
  chapters: 'Главы',
  transcript: 'Расшифровка',
  sections: {
    highlights: 'Главное',
    decisions: 'Решения',
    tasks: 'Задачи',
    risks: 'Риски',
    questions: 'Открытые вопросы',
  } satisfies Record<DigestSection, string>,
  owner: 'ответственный',
  due: 'срок',
  noOwner: 'не назначен',
  noDue: 'без срока',
  clarify: 'уточнить у участников',
  participants: 'Участники',
  stale: 'Расшифровку правили после саммари — оно может не совпадать с текстом.',
  untitled: 'Звонок',
  fileName: 'звонок',
  minutes: (count: number) => `${count} мин`,
};

export type ExportText = typeof RUSSIAN;

const ENGLISH: ExportText = {
  summary: 'Summary',
  chapters: 'Chapters',
  transcript: 'Transcript',
  sections: {
    highlights: 'Highlights',
    decisions: 'Decisions',
    tasks: 'Action items',
    risks: 'Risks',
    questions: 'Open questions',
  },
  owner: 'owner',
  due: 'due',
  noOwner: 'not assigned',
  noDue: 'no deadline',
  clarify: 'to clarify with the participants',
  participants: 'Participants',
  stale: 'The transcript was edited after the summary — it may not match the text.',
  untitled: 'Call',
  fileName: 'call',
  minutes: count => `${count} min`,
};

export const EXPORT_TEXT = { ru: RUSSIAN, en: ENGLISH } as const;
export type ExportLanguage = keyof typeof EXPORT_TEXT;
