/** What calls, their speakers and their times are called on the screens. */
import { CALL_APPS, callAppName, callBrowserName } from '../../domain/calls/call-apps.ts';
import {
  IMPORT_APP_NAMES,
  IMPORT_EXTENSIONS,
  IMPORT_MAX_SECONDS,
} from '../../domain/calls/call-imports.ts';
import { type CallRecord, IMPORT_APP_ID } from '../../domain/calls/call-record.ts';
import { defaultSpeakerIndex, speakerOrdinal } from '../../domain/calls/speakers.ts';
import type { CallSpeaker } from '../../domain/calls/transcript.ts';
import { safeFileName } from '../../domain/files/file-names.ts';
import { pluralForm, uiLocale } from '../texts/language-forms.ts';
import type { Translator, UiLanguage } from '../texts/translator.ts';

type CallApp = Pick<CallRecord, 'appId' | 'appName'>;
type NamedCall = CallApp & Pick<CallRecord, 'title' | 'kind'>;
type Speakers = readonly CallSpeaker[];

const GIGABYTE = 1_000_000_000;
/** Dot and letters of whatever is made of a call. */
const EXTENSION_BYTES = 4;
/** The formats that people know by name, in the order in which they are told. */
const KNOWN_FORMATS = ['mp3', 'm4a', 'wav', 'mp4', 'mov', 'webm', 'ogg', 'flac'] as const;
const OTHER_COLOURS = 3;

/** Null for a call of which nobody knows where it took place. */
export function callAppLabel({ appId, appName }: CallApp, language: UiLanguage): string | null {
  if (appId === IMPORT_APP_ID) return IMPORT_APP_NAMES[language];
  const app = CALL_APPS.find(({ id }) => id === appId);
  if (app) return callAppName(app, language);
  return appName && !appId ? callBrowserName(appName, language) : appName;
}

export function callTitle(t: Translator, call: NamedCall): string {
  if (call.title) return call.title;
  if (call.kind === 'meeting') return t('transcription.untitledMeeting');
  const app = callAppLabel(call, t.language);
  return app ? t('transcription.untitled', { app }) : t('transcription.untitledNoApp');
}

/** Without an extension. */
export function callFileName(t: Translator, call: NamedCall): string {
  return safeFileName(callTitle(t, call), t('transcription.untitledNoApp'), {
    affixBytes: EXTENSION_BYTES,
  });
}

/** The year only where it isn't this one. */
export function formatCallDate(time: number, language: UiLanguage, now = Date.now()): string {
  const isThisYear = new Date(time).getFullYear() === new Date(now).getFullYear();
  return new Date(time).toLocaleDateString(uiLocale(language), {
    day: 'numeric',
    month: 'long',
    ...(!isThisYear && { year: 'numeric' }),
  });
}

export function formatCallTime(time: number, language: UiLanguage): string {
  return new Date(time).toLocaleTimeString(uiLocale(language), {
    hour: '2-digit',
    minute: '2-digit',
  });
}

export function formatCallMoment(time: number, language: UiLanguage, now?: number): string {
  return `${formatCallDate(time, language, now)}, ${formatCallTime(time, language)}`;
}

export function formatCallDuration(t: Translator, seconds: number): string {
  if (seconds < 60) {
    return t('transcription.duration.seconds', { n: Math.max(1, Math.round(seconds)) });
  }
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return t('transcription.duration.minutes', { n: minutes });
  const [h, m] = [Math.floor(minutes / 60), minutes % 60];
  return m === 0
    ? t('transcription.duration.hours', { h })
    : t('transcription.duration.hoursMinutes', { h, m });
}

/** The code itself where nothing better is known. */
export function languageDisplayName(code: string | null, language: UiLanguage): string | null {
  if (!code) return null;
  try {
    const names = new Intl.DisplayNames(uiLocale(language), { type: 'language' });
    const name = names.of(code) ?? code;
    return name.charAt(0).toUpperCase() + name.slice(1);
  } catch {
    return code;
  }
}

export function participantsText(t: Translator, count: number): string {
  return t(`transcription.participants.${pluralForm(t.language, count)}`, { count });
}

export function callsText(t: Translator, count: number): string {
  return t(`transcription.bulk.count.${pluralForm(t.language, count)}`, { count });
}

export function coresText(t: Translator, count: number): string {
  return t(`transcription.hw.cores.${pluralForm(t.language, count)}`, { count });
}

export function formatGigabytes(t: Translator, bytes: number): string {
  const n = (bytes / GIGABYTE).toLocaleString(uiLocale(t.language), {
    minimumFractionDigits: bytes < GIGABYTE ? 2 : 1,
    maximumFractionDigits: 2,
  });
  return t('transcription.gb', { n });
}

export function speakerLabelText(t: Translator, speakers: Speakers, id: string): string {
  const name = speakers.find(speaker => speaker.id === id)?.name;
  if (name) return name;
  const ordinal = speakerOrdinal(speakers, id);
  if (ordinal.kind === 'me') return t('transcription.speaker.me');
  return t(`transcription.speaker.${ordinal.kind}`, { n: ordinal.n });
}

/** The others share a few colours in turn. */
export function speakerColor(speakers: Speakers, id: string): string {
  const index = defaultSpeakerIndex(speakers, id);
  return index === 0 ? 'var(--spk-me)' : `var(--spk-${((index - 1) % OTHER_COLOURS) + 1})`;
}

/** For the text on what can be imported. */
export function importHintParams() {
  const formats = KNOWN_FORMATS.filter(format => IMPORT_EXTENSIONS.includes(format));
  return {
    hours: IMPORT_MAX_SECONDS / 3600,
    formats: formats.map(name => (name === 'webm' ? 'WebM' : name.toUpperCase())).join(', '),
  };
}
