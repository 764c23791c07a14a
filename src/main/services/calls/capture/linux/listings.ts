/** Asks the small programs of the desktop what there is. */
import { join } from 'node:path';
import { isProgramSync, searchFolders } from '../../../../../shared/node/search-path.ts';
import { isRecord } from '../../../../../shared/unknown-values.ts';
import { type ProcessRun, runFile } from '../../../host-bridge/backends/shared/run-file.ts';

const TIMEOUT_MS = 5000;
const OUTPUT_MAX = 8 * 1024 * 1024;
const NAME_MAX = 256;
/** In place of what isn't ASCII. */
const UNPRINTABLE = '(null)';

/** A program that plays or hears sound, as PulseAudio lists it. */
export interface SoundStream {
  readonly index: number;
  readonly pid: number;
  /** The file name of the program. */
  readonly program: string | null;
  readonly name: string | null;
}

/** In another language numbers have commas, and the output is no JSON. */
export function runListing(program: string, words: readonly string[]): Promise<ProcessRun> {
  const env = { ...process.env, LC_ALL: 'C' };
  return runFile(program, words, { timeoutMs: TIMEOUT_MS, maxBuffer: OUTPUT_MAX, env });
}

/** Those who hear (`source-outputs`) or who play (`sink-inputs`). Null when that can't be told. */
export async function soundStreams(
  kind: 'source-outputs' | 'sink-inputs',
): Promise<readonly SoundStream[] | null> {
  const { code, stdout } = await runListing('pactl', ['-f', 'json', 'list', kind]);
  return code === 0 ? parseStreams(stdout) : null;
}

function parseStreams(text: string): readonly SoundStream[] | null {
  let entries: unknown;
  try {
    entries = JSON.parse(text);
  } catch {
    return null;
  }
  if (!Array.isArray(entries)) return null;
  return entries.flatMap((entry: unknown) => {
    if (!isRecord(entry) || !isRecord(entry.properties)) return [];
    const { index, properties } = entry;
    const pid = Number(properties['application.process.id']);
    if (!Number.isSafeInteger(pid) || pid <= 0 || !Number.isSafeInteger(index)) return [];
    const program = nameIn(properties['application.process.binary']);
    return [
      {
        index: Number(index),
        pid,
        program,
        name: program ?? nameIn(properties['application.name']),
      },
    ];
  });
}

function nameIn(value: unknown): string | null {
  if (typeof value !== 'string' || value === '' || value === UNPRINTABLE) return null;
  return value.slice(0, NAME_MAX);
}

export function isOnPath(program: string): boolean {
  return searchFolders().some(folder => isProgramSync(join(folder, program)));
}
