/** What every export tells of a call, and agents are told in the same words. */
import {
  type DigestSection,
  isDigestStale,
  shownDigest,
} from '../../../../domain/calls/call-digest.ts';
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import { isSpeakerId } from '../../../../domain/calls/calls.ts';
import {
  type DigestLabels,
  digestItemLine,
  digestOwner,
  summarySections,
} from '../../../../domain/calls/digest-text.ts';
import { speakerLabel } from '../../../../domain/calls/speakers.ts';
import { EXPORT_TEXT, type ExportLanguage, type ExportText } from './export-texts.ts';

const LOCALES = { ru: 'ru-RU', en: 'en-GB' } as const;

export interface ExportedCall {
  readonly call: CallRecord;
  readonly language: ExportLanguage;
  readonly text: ExportText;
  /** The name under which a speaker is shown. */
  readonly label: (speaker: string) => string;
  readonly digestLabels: DigestLabels;
}

interface SummarySection {
  readonly section: DigestSection;
  readonly name: string;
  readonly items: readonly { readonly text: string; readonly segmentId: string | null }[];
}

export interface ShownSummary {
  readonly lead: string;
  /** The transcript was edited since. */
  readonly isStale: boolean;
  /** Those that hold something. */
  readonly sections: readonly SummarySection[];
}

export function exportedCall(call: CallRecord, language: ExportLanguage): ExportedCall {
  const text = EXPORT_TEXT[language];
  const label = speakerLabel(call.speakers, language);
  const nameOf = (who: string) => (isSpeakerId(who) ? label(who) : who);
  const digestLabels: DigestLabels = {
    ...text,
    section: section => text.sections[section],
    speaker: nameOf,
    ownerName(item) {
      const owner = digestOwner(item);
      return owner === null ? null : nameOf(owner);
    },
  };
  return { call, language, text, label, digestLabels };
}

export function callName({ call: { title, appName }, text }: ExportedCall): string {
  return title?.trim() || (appName ? `${text.untitled} · ${appName}` : text.untitled);
}

/** App, date and length. Without a time zone, or with one that nobody knows, it is this computer's. */
export function metaLine({ call, language, text }: ExportedCall, timeZone: string | null): string {
  const minutes = text.minutes(minutesOf(call.durationSec));
  const date = dateFormat(LOCALES[language], timeZone).format(call.startedAt);
  return [call.appName, date, minutes].filter(Boolean).join(' · ');
}

/** Whole minutes, and never none. */
export function minutesOf(seconds: number): number {
  return Math.max(1, Math.round(seconds / 60));
}

/** In the order in which they first speak. */
export function participantsOf({ call, label }: ExportedCall): readonly string[] {
  return [...new Set(call.segments.map(({ speaker }) => speaker))].map(label);
}

/** Null for a call without one. */
export function summaryOf(exported: ExportedCall): ShownSummary | null {
  const { call } = exported;
  const digest = shownDigest(call.digest)?.digest;
  if (!digest) return null;
  const sections = summarySections(digest).map(({ section, items }) => ({
    section,
    name: exported.text.sections[section],
    items: items.map(item => ({
      text: digestItemLine(item, section, exported.digestLabels),
      segmentId: item.segmentId,
    })),
  }));
  return {
    lead: digest.lead,
    // The transcript may have to be read from the disk for this.
    get isStale() {
      return isDigestStale(call.digest, call.segments);
    },
    sections,
  };
}

function dateFormat(locale: string, timeZone: string | null): Intl.DateTimeFormat {
  const style = { dateStyle: 'long', timeStyle: 'short' } as const;
  try {
    return new Intl.DateTimeFormat(locale, { ...style, ...(timeZone && { timeZone }) });
  } catch {
    return new Intl.DateTimeFormat(locale, style);
  }
}
