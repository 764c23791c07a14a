/**
 * All that the engine asks leave for with one request. It takes what is behind a link for a part of the
 * link's folder, but a link in a folder that the agent may use can lead anywhere.
 */
import { resolve } from 'node:path';
import { z } from 'zod';
import type { ToolRequest } from '../../../../domain/permissions/permission-rules.ts';
import { isInsideAny, realPlace } from '../../files/paths.ts';
import type { EnginePermission } from '../../opencode/engine-records.ts';
import { toolRequest } from '../../opencode/permission-request.ts';
import type { AgentContext } from '../agent-context.ts';
import type { SessionState } from '../sessions/session-state.ts';
import { grantedRoots } from './granted-roots.ts';
import { requestWorktree } from './request-worktree.ts';

const search = z.object({ path: z.string().optional().catch(undefined) });

export interface RequestedLeave {
  readonly asked: ToolRequest;
  /** Where links lead the request out of the folders that the agent may use. */
  readonly outside: readonly string[];
}

/** The state is that of the chat's own session. */
export function requestedLeave(
  context: AgentContext,
  root: SessionState,
  request: EnginePermission,
): RequestedLeave {
  const { env } = context;
  const hostPath = (path: string) => env?.driver.hostPath(path) ?? null;
  const asked = toolRequest(request, {
    worktree: requestWorktree(context, root, request),
    hostPath,
  });
  const chat = context.chat(root.chatId);
  const roots = chat ? grantedRoots(context, chat) : [];
  const outside = namedPlaces(request, asked, env?.dirs.get(root.chatId) ?? '')
    .map(path => hostPath(path) ?? path)
    .filter(path => isInsideAny(path, roots))
    .map(realPlace)
    .filter(path => !isInsideAny(path, roots));
  // The user's rules for files hold for the real ones, too.
  const files = isAboutFiles(asked) ? outside.map(path => [path]) : [];
  return { asked: { ...asked, subjects: [...asked.subjects, ...files] }, outside };
}

/** What an answer for the whole chat covers. */
export function leaveKey(leave: RequestedLeave): string {
  return JSON.stringify(leave);
}

/** As the engine sees them, or already as this computer does. */
function namedPlaces(
  { metadata }: EnginePermission,
  asked: ToolRequest,
  directory: string,
): readonly string[] {
  const { type, subjects } = asked;
  if (isAboutFiles(asked)) return subjects.flatMap(forms => forms.at(-1) ?? []);
  if (type === 'external_directory') {
    return subjects.flat().map(glob => glob.replace(/[/\\]\*$/, ''));
  }
  const { path } = search.parse(metadata);
  const isSearch = type === 'grep' || type === 'glob';
  return isSearch && path !== undefined ? [resolve(directory, path)] : [];
}

function isAboutFiles({ type }: ToolRequest): boolean {
  return type === 'read' || type === 'edit';
}
