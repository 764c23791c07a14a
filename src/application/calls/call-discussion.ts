/** A call in words that leave its page: the summary as text, and the whole as a file for an agent. */
import {
  type CallDigest,
  type DigestItem,
  isDigestStale,
  shownDigest,
} from '../../domain/calls/call-digest.ts';
import type { CallRecord } from '../../domain/calls/call-record.ts';
import { clockOf } from '../../domain/calls/clock.ts';
import {
  type DigestLabels,
  digestItemLine,
  digestOwner,
  summarySections,
} from '../../domain/calls/digest-text.ts';
import type { CallSpeaker } from '../../domain/calls/transcript.ts';
import type { Translator } from '../texts/translator.ts';
import {
  callAppLabel,
  callFileName,
  callTitle,
  formatCallDuration,
  formatCallMoment,
  speakerLabelText,
} from './call-texts.ts';

type Speakers = readonly CallSpeaker[];

/** A speaker of the call by the name shown, and anybody else as the summary names them. */
export function digestOwnerName(
  t: Translator,
  speakers: Speakers,
  item: DigestItem,
): string | null {
  const owner = digestOwner(item);
  const isSpeaker = speakers.some(({ id }) => id === owner);
  return owner !== null && isSpeaker ? speakerLabelText(t, speakers, owner) : owner;
}

export function digestLabels(t: Translator, speakers: Speakers): DigestLabels {
  return {
    owner: t('transcription.summary.owner'),
    noOwner: t('transcription.summary.noOwner'),
    due: t('transcription.summary.due'),
    noDue: t('transcription.summary.noDue'),
    clarify: t('transcription.summary.clarify'),
    section: section => t(`transcription.summary.section.${section}`),
    speaker: id => speakerLabelText(t, speakers, id),
    ownerName: item => digestOwnerName(t, speakers, item),
  };
}

export function digestText(digest: CallDigest, labels: DigestLabels): string {
  const sections = summarySections(digest).map(({ section, items }) => {
    const lines = items.map(item => digestItemLine(item, section, labels, { riskOwners: true }));
    return [`${labels.section(section)}:`, ...lines.map(line => `- ${line}`)].join('\n');
  });
  return [digest.lead, ...sections].join('\n\n');
}

/** A summary that no longer fits the transcript stays out. */
export function discussionDocument(t: Translator, call: CallRecord) {
  const { startedAt, durationSec, segments, speakers, digest } = call;
  const meta = [
    callAppLabel(call, t.language),
    formatCallMoment(startedAt, t.language),
    formatCallDuration(t, durationSec),
  ];
  const transcript = segments.map(({ speaker, start, text }) => {
    return `**${speakerLabelText(t, speakers, speaker)}** [${clockOf(start)}]: ${text}`;
  });
  const shown = isDigestStale(digest, segments) ? null : shownDigest(digest);
  const summary = shown && [
    `## ${t('transcription.discussSummary')}`,
    digestText(shown.digest, digestLabels(t, speakers)),
    `## ${t('transcription.discussTranscript')}`,
  ];
  const blocks = [
    `# ${callTitle(t, call)}`,
    meta.filter(Boolean).join(' · '),
    ...(summary ?? []),
    ...transcript,
  ];
  return { name: `${callFileName(t, call)}.md`, text: `${blocks.join('\n\n')}\n` };
}
