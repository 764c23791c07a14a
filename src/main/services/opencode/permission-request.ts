/**
 * What the engine's requests for leave mean. It names files relative to its worktree, which is the
 * whole disk for a folder without git; rules and people know them by their absolute paths.
 */
import { posix, win32 } from 'node:path';
import { z } from 'zod';
import type { ToolRequest } from '../../../domain/permissions/permission-rules.ts';
import type { EnginePermission } from './engine-records.ts';

const details = z.object({
  command: z.string().optional().catch(undefined),
  filepath: z.string().optional().catch(undefined),
  /** A patch moves files to places that are not among the patterns. */
  files: z.array(z.object({ relativePath: z.string(), movePath: z.string().optional() })).catch([]),
});

interface RequestedFile {
  readonly relative: string;
  readonly absolute: string;
}

export interface RequestPlace {
  /** The `path.root` of the message that the request belongs to. */
  readonly worktree: string | undefined;
  /** The user's rules also name files as this computer does; null for what it can't see. */
  readonly hostPath: (path: string) => string | null;
}

export function toolRequest(
  request: EnginePermission,
  { worktree, hostPath }: RequestPlace,
): ToolRequest {
  const { type } = request;
  if (isAboutFiles(type)) {
    const files = requestedFiles(request, worktree);
    const subjects = files.map(({ relative, absolute }) => [
      relative,
      absolute,
      hostPath(absolute) ?? absolute,
    ]);
    return { type, subjects };
  }
  const command = shellLine(request);
  const subjects = patternsOf(request).map(pattern => [pattern]);
  return command === undefined ? { type, subjects } : { type, subjects, command };
}

/** The whole line that waits for leave; the patterns of the request are only the commands in it. */
export function shellLine({ type, metadata }: EnginePermission): string | undefined {
  return type === 'bash' ? details.parse(metadata).command : undefined;
}

/** For the card, which shows each file as this computer sees it. */
export function withAbsolutePaths(
  request: EnginePermission,
  worktree: string | undefined,
): EnginePermission {
  if (!isAboutFiles(request.type)) return request;
  return { ...request, pattern: requestedFiles(request, worktree).map(file => file.absolute) };
}

function isAboutFiles(type: string): boolean {
  return type === 'edit' || type === 'read';
}

function requestedFiles(
  request: EnginePermission,
  worktree: string | undefined,
): readonly RequestedFile[] {
  const { filepath, files } = details.parse(request.metadata);
  const patterns = patternsOf(request);
  const only = patterns.length === 1 && filepath && isAbsolute(filepath) ? filepath : undefined;
  const named = patterns.map(relative => ({
    relative,
    absolute: absolutePath(only ?? relative, worktree),
  }));
  const moved = files.flatMap(({ relativePath, movePath }) =>
    movePath === undefined ? [] : [{ relative: relativePath, absolute: movePath }],
  );
  return [...named, ...moved];
}

function patternsOf({ pattern }: EnginePermission): readonly string[] {
  return [pattern ?? []].flat();
}

/** Engines in a guest have paths of another system than this computer. */
function absolutePath(path: string, worktree: string | undefined): string {
  const base = isAbsolute(path) ? path : worktree;
  if (base === undefined) return path;
  return (base.startsWith('/') ? posix : win32).resolve(base, path);
}

function isAbsolute(path: string): boolean {
  return path.startsWith('/') || /^[a-z]:[\\/]|^\\\\/i.test(path);
}
