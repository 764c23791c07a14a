/** What the user chose for all calls, as it stands in its file. */
import { readFile } from 'node:fs/promises';
import {
  DEFAULT_RETENTION_DAYS,
  RETENTION_DAYS,
  type RetentionDays,
  type SectionState,
} from '../../../../domain/calls/transcription-state.ts';
import { codeOf } from '../../../../shared/node/file-errors.ts';
import { isRecord, messageOf } from '../../../../shared/unknown-values.ts';

const DEFAULTS: SectionState = {
  setupDone: false,
  engine: 'local',
  rtf: null,
  retentionDays: DEFAULT_RETENTION_DAYS,
};

export async function readState(file: string, log: (line: string) => void): Promise<SectionState> {
  try {
    const stored: unknown = JSON.parse(await readFile(file, 'utf8'));
    if (!isRecord(stored)) throw new Error('not an object');
    return {
      setupDone: stored.setupDone === true,
      engine: stored.engine === 'server' ? 'server' : 'local',
      rtf: typeof stored.rtf === 'number' && Number.isFinite(stored.rtf) ? stored.rtf : null,
      retentionDays: retentionOf(stored.retentionDays),
    };
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return DEFAULTS;
    log(`transcription: unreadable state.json: ${messageOf(error)}`);
    // Whoever chose to keep recordings for ever must not lose them to a damaged file.
    return { ...DEFAULTS, retentionDays: null };
  }
}

function retentionOf(value: unknown): RetentionDays {
  if (value === null) return null;
  return RETENTION_DAYS.find(days => days === value) ?? DEFAULT_RETENTION_DAYS;
}
