/**
 * Searches and replaces in the workspace of a chat on a server. Its files are read from there, a few at
 * a time, and matched in a thread of their own, which the end of the search also ends.
 */
import {
  isWholeText,
  type ListingEntry,
  type TextRead,
} from '../../../domain/files/file-listings.ts';
import type { WorkspaceTextQuery } from '../../../domain/ports/contracts/files.ts';
import { fileFilter } from '../../../domain/search/globs.ts';
import type {
  MatchedLine,
  ReplaceResult,
  TextSearchResult,
} from '../../../domain/search/text-matches.ts';
import { parseRemoteWorkspacePath } from '../../../domain/servers/remote-workspace-path.ts';
import { unlessAborted } from '../../../shared/unless-aborted.ts';
import { gitOperations } from '../git-worker/git-worker.ts';
import { SEARCH_MATCHES_MAX, textPattern } from './text-matches.ts';

const REMOTE_SEARCH_LIMITS = { folders: 2000, files: 3000, parallel: 8, ms: 20_000 };

export interface SearchedWorkspace {
  list(folder: string, signal?: AbortSignal): Promise<readonly ListingEntry[]>;
  read(file: string, signal?: AbortSignal): Promise<TextRead>;
}

export interface EditedWorkspace extends SearchedWorkspace {
  write(file: string, text: string): Promise<void>;
}

export async function searchOnServer(
  workspace: SearchedWorkspace,
  root: string,
  query: WorkspaceTextQuery,
  limits = REMOTE_SEARCH_LIMITS,
): Promise<TextSearchResult> {
  if (query.text === '') return { files: [], truncated: false };
  textPattern(query);
  const end = performance.now() + limits.ms;
  const signal = AbortSignal.timeout(limits.ms);
  const candidates = await findCandidates(workspace, root, query, limits, signal);
  let { truncated } = candidates;
  const files: { readonly path: string; readonly matches: readonly MatchedLine[] }[] = [];
  let left = SEARCH_MATCHES_MAX;
  for (let start = 0; start < candidates.files.length && left > 0; start += limits.parallel) {
    const batch = candidates.files.slice(start, start + limits.parallel);
    const read = await Promise.all(
      batch.map(async path => ({
        path,
        content: await answerOf(workspace.read(path, signal), signal),
      })),
    );
    const texts = read.flatMap(({ path, content }) => {
      if (!content || (content.kind === 'text' && content.truncated)) truncated = true;
      return content?.kind === 'text' ? { path, text: content.text } : [];
    });
    const ms = Math.ceil(end - performance.now());
    if (ms <= 0) return { files, truncated: true };
    if (texts.length === 0) continue;
    const { scanText } = gitOperations().within(ms);
    const hits = await scanText(
      texts.map(({ text }) => text),
      query,
      left,
    ).catch(() => null);
    if (!hits) return { files, truncated: true };
    for (const { index, count, lines } of hits) {
      left -= count;
      files.push({ path: texts[index]?.path ?? root, matches: lines });
    }
  }
  return { files, truncated: truncated || left <= 0 };
}

/** Goes through the folders level by level, as their server lists them. */
async function findCandidates(
  workspace: SearchedWorkspace,
  root: string,
  { include, exclude }: WorkspaceTextQuery,
  limits: typeof REMOTE_SEARCH_LIMITS,
  signal: AbortSignal,
) {
  const isWanted = fileFilter(include, exclude);
  const at = parseRemoteWorkspacePath(root).relative;
  const start = at === '' ? 0 : at.length + 1;
  const folders = [root];
  const files: string[] = [];
  let truncated = false;
  // Those that are found on the way come too.
  for (const folder of folders) {
    if (signal.aborted || files.length === limits.files) return { files, truncated: true };
    const entries = await answerOf(workspace.list(folder, signal), signal);
    if (!entries) truncated = true;
    for (const { name, path, kind, ignored } of entries ?? []) {
      if (ignored || name === '.git') continue;
      if (kind === 'dir') {
        if (folders.length < limits.folders) folders.push(path);
        else truncated = true;
      } else if (isWanted(parseRemoteWorkspacePath(path).relative.slice(start))) {
        if (files.length === limits.files) return { files, truncated: true };
        files.push(path);
      }
    }
  }
  return { files, truncated };
}

export async function replaceOnServer(
  workspace: EditedWorkspace,
  root: string,
  files: readonly string[],
  query: WorkspaceTextQuery,
  replacement: string,
): Promise<ReplaceResult> {
  textPattern(query);
  const { replaceRemoteContent } = gitOperations().operations;
  const failed: string[] = [];
  let changed = 0;
  let replacements = 0;
  for (const file of new Set(files)) {
    try {
      const before = await wholeText(workspace, root, file);
      const { text, count } = await replaceRemoteContent(before, query, replacement);
      if (text === before) continue;
      // A pattern can take long, and the agent may have written meanwhile.
      if ((await wholeText(workspace, root, file)) !== before) throw new Error('has changed');
      await workspace.write(file, text);
      changed += 1;
      replacements += count;
    } catch {
      failed.push(file);
    }
  }
  return { files: changed, replacements, failed };
}

async function wholeText(
  workspace: SearchedWorkspace,
  root: string,
  file: string,
): Promise<string> {
  if (file !== root && !file.startsWith(`${withoutEnd(root)}/`)) throw new Error('lies elsewhere');
  const content = await workspace.read(file);
  if (!isWholeText(content)) throw new Error('not a text that can be edited');
  return content.text;
}

/** Null for one that fails, or doesn't come in time. */
async function answerOf<Answer>(
  answer: Promise<Answer>,
  signal: AbortSignal,
): Promise<Answer | null> {
  return unlessAborted(answer, signal).catch(() => null);
}

function withoutEnd(root: string): string {
  return root.replace(/\/$/, '');
}
