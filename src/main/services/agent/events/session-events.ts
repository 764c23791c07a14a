/** Whether a session works, what it is called, what it plans, and who started it. */
import { z } from 'zod';
import { isUntitled } from '../../../../domain/chats/chat-titles.ts';
import { redactSecrets } from '../../log/secrets.ts';
import { wasAborted, wasTooLong } from '../../opencode/mapping/error-text.ts';
import { mapTodos } from '../../opencode/mapping/plan.ts';
import type { AgentContext, ChatSession } from '../agent-context.ts';
import { abortSession } from '../sessions/engine-session.ts';
import type { EventHandler, EventServices } from './event-handler.ts';

const text = z.string();
const sessionEvent = z.object({ sessionID: text });
const sessionStatusEvent = sessionEvent.extend({
  status: z.object({ type: text.min(1), attempt: z.number().optional() }),
});
const sessionInfoEvent = z.object({
  info: z.object({
    id: text.min(1),
    title: text.optional(),
    parentID: text.nullish(),
    time: z.object({ created: z.number() }).optional(),
  }),
});
const todoEvent = sessionEvent.extend({
  todos: z.array(z.object({ content: text, status: text })),
});

/** What the engine calls a session that has no title of its own yet. */
const ENGINE_PLACEHOLDER = /^new session/i;

export const todoUpdated: EventHandler = ({ context, sessions }, properties) => {
  const { sessionID, todos } = todoEvent.parse(properties);
  const state = context.sessions.get(sessionID);
  if (!state) return;
  state.plan = mapTodos(`plan_${sessionID}`, todos);
  sessions.rebuild(sessionID);
};

export const sessionStatus: EventHandler = (services, properties) => {
  const { sessionID: sid, status } = sessionStatusEvent.parse(properties);
  const state = services.context.sessions.get(sid);
  if (!state) return;
  if (status.type === 'idle') becameIdle(services, { sid, state });
  else works(services, { sid, state });
  // An answer that breaks off in its midst is asked for again by the engine, not by the relay.
  if (status.type === 'retry' && status.attempt !== undefined) {
    services.sessions.networkRetry(sid, { attempt: status.attempt });
  } else if (status.type === 'busy') {
    services.sessions.networkRetry(sid, null);
  }
};

export const sessionIdle: EventHandler = (services, properties) => {
  const { sessionID: sid } = sessionEvent.parse(properties);
  const state = services.context.sessions.get(sid);
  if (state) becameIdle(services, { sid, state });
};

export const sessionCreated: EventHandler = ({ sessions }, properties) => {
  adoptIfSubagent(sessions, sessionInfoEvent.parse(properties).info);
};

export const sessionUpdated: EventHandler = ({ context, sessions }, properties) => {
  const { info } = sessionInfoEvent.parse(properties);
  if (adoptIfSubagent(sessions, info)) return;
  const { title } = info;
  const chatId = context.chatIdOf(info.id);
  const chat = chatId === null ? null : context.chat(chatId);
  if (!chat || title === undefined || ENGINE_PLACEHOLDER.test(title)) return;
  if (!isUntitled(chat) || isUntitled(title)) return;
  context.patchChat(chat.id, { title: redactSecrets(title), titleLabel: null });
};

/** The feed gets the words of the failure with the message that failed. */
export const sessionError: EventHandler = ({ context }, { sessionID, error }) => {
  const state = typeof sessionID === 'string' ? context.sessions.get(sessionID) : undefined;
  if (state && wasTooLong(error)) {
    // No failure yet: the engine compacts and goes on. Where it can't, its last message fails.
    state.overflowsInRow += 1;
    return;
  }
  if (!state || state.parent !== null || state.stopped || wasAborted(error)) return;
  state.awaitsTurn = false;
  context.patchChat(state.chatId, { status: 'error' });
};

type SessionInfo = z.infer<typeof sessionInfoEvent>['info'];

function adoptIfSubagent(sessions: EventServices['sessions'], info: SessionInfo): boolean {
  if (!info.parentID) return false;
  const { title, time } = info;
  sessions.adoptSubagent(info.id, info.parentID, { title, created: time?.created });
  return true;
}

function becameIdle({ sessions }: EventServices, { sid, state }: ChatSession): void {
  state.busy = false;
  state.overflowsInRow = 0;
  sessions.rebuild(sid);
  if (state.parent === null) sessions.settle(state);
}

/** The engine tells it again at each step of a turn. */
function works(services: EventServices, session: ChatSession): void {
  const { context, sessions } = services;
  const { sid, state } = session;
  const isSubagent = state.parent !== null;
  const isNew = !state.busy || (isSubagent && state.stopped);
  const wasStoppedBefore = state.awaitsTurn && state.stopped;
  state.busy = true;
  state.awaitsTurn = false;
  if (isSubagent) state.stopped = false;
  if (isNew) sessions.rebuild(sid);
  if (isSubagent) return;
  if (wasStoppedBefore) stopAgain(context, session);
  // The chat was taken for finished while its message was on its way into the engine.
  else if (!state.stopped && !context.isChatBusy(state.chatId))
    context.patchChat(state.chatId, { status: 'running' });
}

/** The engine forgets a stop that comes before it has begun with the message. */
function stopAgain(context: AgentContext, { sid, state: { chatId } }: ChatSession): void {
  const { env } = context;
  const directory = env?.dirs.get(chatId);
  if (!env || directory === undefined) return;
  void context.quiet(`late abort of ${chatId}`, abortSession({ env, sessionID: sid, directory }));
}
