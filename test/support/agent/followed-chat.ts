/** A chat whose session is told of by the test, in place of a running engine. */
import { createOpencodeClient } from '@opencode-ai/sdk/v2/client';
import type { AgentEvent } from '../../../src/domain/agent/agent-events.ts';
import type { ChatRecord, MessageRecord } from '../../../src/domain/chats/chat-records.ts';
import { AgentEvents } from '../../../src/main/services/agent/events/agent-events.ts';
import { AgentApprovals } from '../../../src/main/services/agent/permissions/agent-approvals.ts';
import { preparedAgent } from '../../../src/main/services/agent/prompt/fixtures/prepared-agent.ts';
import { AgentSessions } from '../../../src/main/services/agent/sessions/agent-sessions.ts';
import { newSessionState } from '../../../src/main/services/agent/sessions/session-state.ts';
import { chat } from '../records/chat-records.ts';
import { openedStore } from '../records/opened-store.ts';
import { temporaryFolder } from '../temporary-folder.ts';

export const CHAT = 'chat';
export const SESSION = 'session';

const TOKENS = { input: 10, output: 5, reasoning: 0, cache: { read: 0, write: 0 } };

/** Answers a request to the engine: its method and path, as in "GET /session/session/message". */
export type PlayedEngine = (request: string) => Response | Promise<Response>;

export function followedChat(
  fields: Partial<ChatRecord> = {},
  engine: PlayedEngine = () => Response.json([]),
) {
  const { store } = openedStore();
  const { context, env, prompt, log } = preparedAgent(temporaryFolder(), store);
  const client = createOpencodeClient({
    baseUrl: 'http://engine',
    fetch: async input => {
      const { method, url } = new Request(input);
      return engine(`${method} ${new URL(url).pathname}`);
    },
  });
  context.env = { ...env, runtime: { ...env.runtime, client } };
  const approvals: AgentApprovals = new AgentApprovals(context, prompt, id => sessions.rebuild(id));
  const sessions = new AgentSessions(context, approvals, prompt, (_, work) => work());
  const events = new AgentEvents(context, sessions, approvals);
  store.putChat(chat(CHAT, { status: 'running', ...fields }), SESSION);
  context.chatToSession.set(CHAT, SESSION);
  const state = newSessionState(CHAT);
  context.sessions.set(SESSION, state);
  const told: AgentEvent[] = [];
  context.events.subscribe(event => told.push(event));
  const hear = (type: string, properties: object) => events.handle({ type, properties });
  return {
    context,
    env: context.env,
    store,
    sessions,
    state,
    log,
    told,
    hear,
    /** A whole message, of the user's when it answers nothing. */
    hearMessage(entry: HistoryEntry) {
      hear('message.updated', { info: entry.info });
      for (const part of entry.parts) hear('message.part.updated', { part });
      sessions.flushRebuilds(entry.info.sessionID);
    },
    feed: () => store.listMessages(CHAT).map(summary),
  };
}

/** As the engine lists the messages of a session. */
export interface HistoryEntry {
  readonly info: { readonly id: string; readonly sessionID: string };
  readonly parts: readonly object[];
}

/** The user's words, or with `fields` for an answer the agent's. */
export function said(id: string, created: number, text: string, fields: object = {}): HistoryEntry {
  const message = { id, sessionID: SESSION, role: 'user', time: { created } };
  const part = { id: `${id}-text`, sessionID: SESSION, messageID: id, type: 'text', text };
  return { info: { ...message, ...fields }, parts: [{ ...part, synthetic: text.startsWith('[') }] };
}

export function answered(
  id: string,
  created: number,
  text: string,
  fields: object = {},
): HistoryEntry {
  const time = { created, completed: created + 1 };
  return said(id, created, text, { role: 'assistant', tokens: TOKENS, cost: 0.5, time, ...fields });
}

/** The message as one line: who, how it stands, and what it says. */
export function summary(message: MessageRecord): string {
  if (message.role === 'user') return `user: ${message.text}`;
  const parts = message.parts.map(part => (part.type === 'text' ? part.markdown : part.type));
  return `${message.status}: ${parts.join(', ')}`;
}
