import type { ReadyDigest } from '../../../src/domain/calls/call-digest.ts';
import type { CallRecord } from '../../../src/domain/calls/call-record.ts';
import type { TranscriptSegment } from '../../../src/domain/calls/transcript.ts';

/** A call of ten seconds that nobody has named. */
export function callRecord(fields: Partial<CallRecord> = {}): CallRecord {
  return {
    id: crypto.randomUUID(),
    title: null,
    appId: null,
    appName: null,
    startedAt: 1000,
    durationSec: 10,
    status: 'queued',
    progress: null,
    stage: null,
    error: null,
    speakerCount: 0,
    language: null,
    snippet: null,
    engine: 'local',
    speakers: [],
    segments: [],
    titleEdited: false,
    updatedAt: 1000,
    ...fields,
  };
}

/** Phrases of one second each, one after another, as "speaker: text". */
export function transcript(...phrases: readonly string[]): readonly TranscriptSegment[] {
  return phrases.map((phrase, index) => {
    const [speaker = '', text = ''] = phrase.split(': ', 2);
    const texts = text.split(' ');
    const words = texts.map((word, place) => ({
      text: word,
      start: index + place / texts.length,
      end: index + (place + 1) / texts.length,
    }));
    return { id: `seg-${index + 1}`, speaker, start: index, end: index + 1, text, words };
  });
}

export function readyDigest(lead: string): ReadyDigest {
  return {
    status: 'ready',
    digest: { lead, highlights: [], decisions: [], tasks: [], questions: [] },
    modelId: 'model',
    createdAt: 1000,
    sourceHash: '811c9dc5',
  };
}
