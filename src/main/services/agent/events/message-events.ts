/** The messages of a session and their parts, as they grow. */
import { z } from 'zod';
import {
  type EnginePart,
  type EngineToolPart,
  enginePart,
  feedMessage,
  toolInput,
  toolMetadata,
} from '../../opencode/engine-records.ts';
import { isSettingsMessage } from '../../opencode/feed/feed-turns.ts';
import { toolStart, withFirstStart } from '../../opencode/mapping/tool-start.ts';
import type { SessionState } from '../sessions/session-state.ts';
import { subagentSlotKey } from '../subagents/subagent-slots.ts';
import type { EventHandler, EventServices } from './event-handler.ts';

const text = z.string();
const messageReference = z.object({ sessionID: text, messageID: text });
const partReference = messageReference.extend({ partID: text });
const delta = partReference.extend({ field: text, delta: text });

export const messageUpdated: EventHandler = ({ context, sessions }, { info }) => {
  const { data: message, error } = feedMessage.safeParse(info);
  if (!message) throw new Error('incomplete message update', { cause: error });
  const { id, sessionID } = message;
  const state = context.sessions.get(sessionID);
  if (!state) return;
  if (!state.messages.has(id)) state.order.push(id);
  state.messages.set(id, message);
  sessions.rebuild(sessionID, id);
  if (message.role === 'assistant' && message.time.completed) context.options.afterGeneration();
};

export const partUpdated: EventHandler = (services, properties) => {
  const { context, sessions } = services;
  const part = enginePart(properties.part);
  const { sessionID, messageID } = part;
  const state = context.sessions.get(sessionID);
  if (!state) return;
  putPart(state, part);
  if (part.type === 'step-finish' && state.messages.get(messageID)?.summary !== true)
    state.overflowsInRow = 0;
  if (isSettingsMessage(state, messageID)) {
    if (state.parent === null) sessions.republish(state);
    return;
  }
  sessions.scheduleRebuild(sessionID, messageID);
  if (part.type === 'tool' && part.tool === 'task') followDelegation(services, state, part);
};

/**
 * A word of a streamed text. One that comes before its part is dropped: the part comes once more
 * when it is complete.
 */
export const partDelta: EventHandler = ({ context, sessions }, properties) => {
  const { data } = delta.safeParse(properties);
  const parts = data && context.sessions.get(data.sessionID)?.parts.get(data.messageID);
  const place = parts?.findLastIndex(({ id }) => id === data?.partID) ?? -1;
  const part = parts?.[place];
  if (!data || !parts || !part) return;
  const { [data.field]: former = '' }: Readonly<Record<string, unknown>> = part;
  if (typeof former !== 'string') return;
  parts[place] = { ...part, [data.field]: former + data.delta };
  sessions.scheduleRebuild(data.sessionID, data.messageID);
};

export const messageRemoved: EventHandler = ({ context, sessions }, properties) => {
  const { sessionID, messageID } = messageReference.parse(properties);
  const state = context.sessions.get(sessionID);
  if (!state?.messages.delete(messageID)) return;
  state.parts.delete(messageID);
  state.order = state.order.filter(id => id !== messageID);
  if (state.parent === null) sessions.republish(state);
};

export const partRemoved: EventHandler = ({ context, sessions }, properties) => {
  const { sessionID, messageID, partID } = partReference.parse(properties);
  const state = context.sessions.get(sessionID);
  if (!state) return;
  const left = (state.parts.get(messageID) ?? []).filter(({ id }) => id !== partID);
  state.parts.set(messageID, left);
  sessions.rebuild(sessionID, messageID);
};

function putPart({ parts }: SessionState, part: EnginePart): void {
  const siblings = parts.get(part.messageID) ?? [];
  parts.set(part.messageID, siblings);
  const place = siblings.findIndex(({ id }) => id === part.id);
  if (place < 0) siblings.push(part);
  else siblings[place] = withFirstStart(part, toolStart(siblings[place]));
}

/** The agent hands a part of its task to a subagent, or has its answer. */
function followDelegation(
  { sessions, approvals }: EventServices,
  state: SessionState,
  part: EngineToolPart,
): void {
  const { status } = part.state;
  if (status === 'pending') return;
  const { sessionId } = toolMetadata(part);
  const { description, subagent_type } = toolInput(part);
  if (typeof sessionId === 'string') {
    sessions.adoptSubagent(sessionId, part.sessionID, {
      title: typeof description === 'string' ? description : undefined,
      agent: typeof subagent_type === 'string' ? subagent_type : undefined,
    });
  }
  if (state.parent !== null || status === 'running') return;
  const key = subagentSlotKey(part.sessionID, part.callID, '');
  const admitted = state.slots.finish(key, approvals.subagentLimit(state));
  approvals.startSubagents(part.sessionID, state, admitted);
}
