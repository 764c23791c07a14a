/** The sound of a recorded call, in the pieces that a player asks for: it seeks without loading all. */
import { fileExtension } from '../../../domain/files/file-names.ts';
import { APP_ORIGIN } from '../../../shared/loopback.ts';
import { webBody } from '../../../shared/node/http-bodies.ts';
import { ownValue } from '../../../shared/unknown-values.ts';
import { forbidden, openInside } from '../files/guarded-open.ts';
import { RECORDING_HEADERS } from './preview-answers.ts';

const TYPES: Readonly<Record<string, string>> = { wav: 'audio/wav', ogg: 'audio/ogg' };

interface ByteRange {
  readonly start: number;
  /** The last byte that belongs to it. */
  readonly end: number;
}

export function isRecording(name: string): boolean {
  return ownValue(TYPES, fileExtension(name)) !== undefined;
}

/** The file and its folder are real paths. */
export async function recordingAnswer(
  file: string,
  folder: string,
  asked: Headers | undefined,
): Promise<Response> {
  const { opened } = await openInside(file, [folder]);
  if (!opened) return forbidden();
  const size = Number(opened.stat.size);
  const range = byteRange(asked?.get('range') ?? '', size);
  const { start, end } = range ?? { start: 0, end: size - 1 };
  const origin = asked?.get('origin') ?? '';
  const headers = {
    ...RECORDING_HEADERS,
    'Content-Type': ownValue(TYPES, fileExtension(file)) ?? 'audio/wav',
    'Content-Length': String(end - start + 1),
    ...(APP_ORIGIN.test(origin) && { 'Access-Control-Allow-Origin': origin }),
    ...(range && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
  };
  if (start <= end) {
    const body = webBody(opened.handle.createReadStream({ start, end }));
    return new Response(body, { status: range ? 206 : 200, headers });
  }
  await opened.handle.close();
  return range
    ? new Response(null, { status: 416, headers: { 'Content-Range': `bytes */${size}` } })
    : new Response(null, { headers });
}

/** Null for all but one range of bytes. One that the file doesn't have starts after its end. */
function byteRange(header: string, size: number): ByteRange | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header.trim()) ?? [];
  if (first) return { start: Number(first), end: Math.min(Number(last || size), size - 1) };
  return last ? { start: Math.max(size - Number(last), 0), end: size - 1 } : null;
}
