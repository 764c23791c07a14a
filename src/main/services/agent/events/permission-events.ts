/** The engine asks for leave, and tells how it was answered. */
import { z } from 'zod';
import type { PermissionDecision } from '../../../../domain/chats/message-parts.ts';
import { permissionRequest } from '../../opencode/engine-records.ts';
import { rootOf } from '../agent-context.ts';
import { permissionCard } from '../permissions/permission-card.ts';
import type { EventHandler } from './event-handler.ts';
import { cardPlace } from './request-place.ts';

const text = z.string();
/** Engines have named the request and the answer in two ways. */
const permissionReply = z.object({
  sessionID: text,
  permissionID: text.optional(),
  requestID: text.optional(),
  response: text.optional(),
  reply: text.optional(),
});

export const permissionAsked: EventHandler = ({ context, sessions, approvals }, properties) => {
  const request = permissionRequest.parse(properties);
  const { id, sessionID, messageID, callID } = request;
  const root = rootOf(context, sessionID);
  if (!root) return;
  const { sid, state } = root;
  const card = state.permissions.get(id);
  // Listed by the engine just before the answer reached it.
  if (card && card.part.decision !== null) return;
  state.pending.set(id, request);
  if (approvals.permissionDecision(state, request) !== 'ask') {
    void approvals.resolveLivePermission(sid, state, request);
    return;
  }
  if (!card) {
    const place = cardPlace(sessions, root, sessionID, { messageID, callID });
    state.permissions.set(id, { part: permissionCard(context, state, request), ...place });
  }
  context.patchChat(state.chatId, { status: 'awaiting' });
  sessions.rebuild(sid);
};

export const permissionReplied: EventHandler = ({ context, sessions, approvals }, properties) => {
  const event = permissionReply.parse(properties);
  const id = event.permissionID ?? event.requestID;
  const root = rootOf(context, event.sessionID);
  if (id === undefined || !root) return;
  const { sid, state } = root;
  const card = state.permissions.get(id);
  if (card?.part.decision === null) {
    card.part = { ...card.part, decision: decisionOf(event.response ?? event.reply) };
  }
  state.pending.delete(id);
  state.slots.drop(id);
  approvals.resumeIfAnswered(state);
  sessions.rebuild(sid);
};

function decisionOf(reply: string | undefined): PermissionDecision {
  if (reply === 'always') return 'chat';
  return reply === 'once' ? 'once' : 'reject';
}
