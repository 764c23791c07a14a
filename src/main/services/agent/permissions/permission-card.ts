import type { PermissionPart } from '../../../../domain/chats/message-parts.ts';
import { redactSecrets } from '../../log/secrets.ts';
import type { EnginePermission } from '../../opencode/engine-records.ts';
import { mapPermission } from '../../opencode/mapping/permission.ts';
import { withAbsolutePaths } from '../../opencode/permission-request.ts';
import type { AgentContext } from '../agent-context.ts';
import { mappingContext } from '../chats/chat-folders.ts';
import type { SessionState } from '../sessions/session-state.ts';
import { requestWorktree } from './request-worktree.ts';
import { requestedLeave } from './requested-leave.ts';

/** Asks the user. The state is that of the chat's own session. */
export function permissionCard(
  context: AgentContext,
  root: SessionState,
  request: EnginePermission,
): PermissionPart {
  const worktree = requestWorktree(context, root, request);
  const card = mapPermission(withAbsolutePaths(request, worktree), mappingContext(context));
  const { outside } = requestedLeave(context, root, request);
  return outside.length > 0 ? { ...card, resource: redactSecrets(outside.join(', ')) } : card;
}
