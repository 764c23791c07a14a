/** Searches the files of a folder with ripgrep. */
import { spawn } from 'node:child_process';
import { resolve } from 'node:path';
import type { Readable } from 'node:stream';
import { z } from 'zod';
import { MAX_EDIT_BYTES } from '../../../domain/files/preview-kind.ts';
import type { WorkspaceTextQuery } from '../../../domain/ports/contracts/files.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { splitGlobs } from '../../../domain/search/globs.ts';
import type { MatchedLine, TextSearchResult } from '../../../domain/search/text-matches.ts';
import { isInsideAny } from '../files/paths.ts';
import { ripgrepPath } from '../opencode/search-program.ts';
import { matchLine } from './matched-line.ts';
import { SEARCH_MATCHES_MAX } from './text-matches.ts';

const SEARCH_TIMEOUT_MS = 20_000;
const ERROR_TEXT_MAX = 2000;
const PATTERN_ERROR = /regex parse error|error parsing|not allowed in a regex/i;
const MATCH = '{"type":"match"';
const LINE_END = 0x0a;

/** What is no valid UTF-8 comes as bytes. */
const content = z.union([
  z.object({ text: z.string() }).transform(({ text }) => Buffer.from(text)),
  z.object({ bytes: z.base64() }).transform(({ bytes }) => Buffer.from(bytes, 'base64')),
]);

const matchMessage = z.object({
  data: z.object({
    path: content,
    lines: content,
    line_number: z.int().nullable(),
    submatches: z.array(z.object({ start: z.int(), end: z.int() })),
  }),
});

function ripgrepArgs(query: WorkspaceTextQuery, root: string): readonly string[] {
  return [
    '--json',
    '--hidden',
    '--no-config',
    // In files from Windows "$" would else stand before the wrong character.
    '--crlf',
    ...['--max-filesize', String(MAX_EDIT_BYTES)],
    query.caseSensitive ? '--case-sensitive' : '--ignore-case',
    ...(query.regexp ? [] : ['--fixed-strings']),
    ...(query.wholeWord ? ['--word-regexp'] : []),
    ...splitGlobs(query.include).flatMap(glob => ['--glob', glob]),
    ...splitGlobs(query.exclude).flatMap(glob => ['--glob', `!${glob}`]),
    // The last one counts: "*" above would let it in again.
    ...['--glob', '!.git'],
    ...['--regexp', query.text, '--', root],
  ];
}

/** `roots` are the folders open to the user, as real paths: nothing outside them is shown. */
export async function searchInFiles(
  root: string,
  query: WorkspaceTextQuery,
  roots: readonly string[],
): Promise<TextSearchResult> {
  if (query.text === '') return { files: [], truncated: false };
  const program = ripgrepPath();
  if (!program) throw new VerdalError('search-failed');
  const child = spawn(program, ripgrepArgs(query, root), {
    cwd: root,
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: true,
  });
  const ended = new Promise<number | null>((resolve, reject) => {
    child.on('error', reject);
    child.on('close', resolve);
  });
  const found = new Map<string, MatchedLine[]>();
  let truncated = false;
  const stop = () => {
    truncated = true;
    child.kill();
  };
  const timer = setTimeout(stop, SEARCH_TIMEOUT_MS);
  let count = 0;
  const take = (line: string) => {
    if (truncated || !line.startsWith(MATCH)) return;
    const { data } = matchMessage.parse(JSON.parse(line));
    const path = resolve(root, data.path.toString());
    if (!isInsideAny(path, roots)) return;
    const ranges = data.submatches
      .filter(({ start, end }) => end > start)
      .map(({ start, end }) => [start, end] as const);
    // A pattern that fits nothing at all fits every line: that has to end too.
    count += Math.max(1, ranges.length);
    if (count >= SEARCH_MATCHES_MAX) stop();
    if (ranges.length === 0) return;
    const matches = found.get(path) ?? [];
    matches.push(matchLine(data.line_number ?? 0, data.lines, ranges));
    found.set(path, matches);
  };
  try {
    const [code, errors] = await Promise.all([
      ended,
      startOf(child.stderr),
      eachLine(child.stdout, take),
    ]);
    if (code === 2 && !truncated && found.size === 0) {
      throw new VerdalError(
        PATTERN_ERROR.test(errors) ? 'search-invalid-pattern' : 'search-failed',
      );
    }
    const files = [...found].map(([path, matches]) => ({ path, matches }));
    return { files, truncated: truncated || code === 2 };
  } finally {
    clearTimeout(timer);
    child.kill();
  }
}

/** Lines can be a million characters long: none is put together anew with every piece. */
async function eachLine(output: Readable, take: (line: string) => void): Promise<void> {
  let pieces: Buffer[] = [];
  for await (const chunk of output as AsyncIterable<Buffer>) {
    let begin = 0;
    for (let end = chunk.indexOf(LINE_END); end >= 0; end = chunk.indexOf(LINE_END, begin)) {
      take(Buffer.concat([...pieces, chunk.subarray(begin, end)]).toString());
      pieces = [];
      begin = end + 1;
    }
    pieces.push(chunk.subarray(begin));
  }
  take(Buffer.concat(pieces).toString());
}

async function startOf(output: Readable): Promise<string> {
  let text = '';
  for await (const chunk of output) if (text.length < ERROR_TEXT_MAX) text += chunk;
  return text;
}
