/** Finds the engine's session in which a chat goes on, or makes one that knows the conversation. */
import { visibleMessages } from '../../../../domain/chats/chat-rules.ts';
import { transcriptLines, transcriptTail } from '../../../../domain/chats/chat-transcript.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { ChatSession } from '../agent-context.ts';
import { loadEngineFolder } from '../environment/engine-folder.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import { newSessionState } from '../sessions/session-state.ts';
import type { TurnServices } from './turn-services.ts';

const TRANSCRIPT_CHARS = 40_000;

export interface PreparedSession extends ChatSession {
  /** The conversation that the session has never heard; it goes with the request. */
  readonly transcript: string | null;
}

interface ChatPlace {
  readonly env: RunningEnvironment;
  readonly chatId: string;
  /** The chat's folder, as the engine sees it. */
  readonly directory: string;
}

/** Null: the chat was purged meanwhile. */
export async function prepareSession(
  services: TurnServices,
  place: ChatPlace,
): Promise<PreparedSession | null> {
  const { context, sessions } = services;
  const { env, chatId, directory } = place;
  await loadEngineFolder(context, env, directory);
  const existing = await existingSession(services, place);
  const sid = existing ?? (await newSession(services, place));
  context.assertCurrent(env);
  if (sid === null) return null;
  const isRead =
    context.sessions.has(sid) ||
    (await context.quiet(
      `history of ${chatId}`,
      sessions.reloadSession(chatId, sid).then(() => true),
    ));
  context.assertCurrent(env);
  if (!context.chat(chatId)) return null;
  const { store } = context.options;
  const state = context.sessions.get(sid) ?? newSessionState(chatId, store.listUsage(chatId));
  context.sessions.set(sid, state);
  const knowsNothing = isRead && state.messages.size === 0;
  return { sid, state, transcript: knowsNothing ? transcriptOf(services, chatId) : null };
}

/** Fails unless the feed now has all that the engine has. A session that it has lost has nothing. */
export async function readExistingSession(services: TurnServices, place: ChatPlace): Promise<void> {
  const sid = await existingSession(services, place);
  if (sid === null) return;
  const isRead = await services.sessions.reloadSession(place.chatId, sid);
  services.context.assertCurrent(place.env);
  if (!isRead) throw new Error('session.messages failed');
}

async function existingSession(
  { context }: TurnServices,
  { env, chatId, directory }: ChatPlace,
): Promise<string | null> {
  const sessionID = context.chatToSession.get(chatId);
  if (sessionID === undefined) return null;
  const { signal } = env.eventsAbort;
  const { session } = env.runtime.client;
  const { data, error, response } = await session.get({ sessionID, directory }, { signal });
  if (!error) {
    const messageID = context.chat(chatId)?.revertedFrom;
    // An undo that the end of the application cut off, or a redo in another sandbox.
    if (data?.revert && !messageID) await session.unrevert({ sessionID, directory }, { signal });
    // An undo in another sandbox.
    if (!data?.revert && messageID) {
      await session.revert({ sessionID, directory, messageID }, { signal });
    }
    return sessionID;
  }
  if (response?.status !== 404) throw new Error('session.get failed', { cause: error });
  context.assertCurrent(env);
  // For example after the chat moved to another environment.
  context.chatToSession.delete(chatId);
  context.sessions.delete(sessionID);
  return null;
}

async function newSession(services: TurnServices, place: ChatPlace): Promise<string | null> {
  const { context, sessions } = services;
  const { env, chatId, directory } = place;
  const asked = context.chat(chatId);
  if (!asked) return null;
  const { forkOf } = asked;
  if (forkOf) await copySourceFolder(services, place, forkOf.chatId);
  const sid =
    (forkOf && (await sessions.forkSession(env, chatId, directory, forkOf))) ??
    (await createSession(services, place));
  const { store } = context.options;
  const chat = store.getChat(chatId);
  if (!chat) {
    sessions.keepPendingDelete(chatId, sid);
    return null;
  }
  context.chatToSession.set(chatId, sid);
  store.putChat(forkOf ? { ...chat, forkOf: null } : chat, sid);
  return sid;
}

async function copySourceFolder(
  { context, prompt }: TurnServices,
  { env, chatId, directory }: ChatPlace,
  source: string,
): Promise<void> {
  if (context.chat(chatId)?.forkedFrom) return;
  try {
    const skipped = await prompt.copyForkFolder(env, source, chatId, directory);
    context.patchChat(chatId, { forkedFrom: { chatId: source, skipped } });
  } catch (error) {
    context.options.log(`fork folder of ${chatId}: ${messageOf(error)}`);
    throw error;
  }
  context.assertCurrent(env);
}

async function createSession(
  { context }: TurnServices,
  { env, chatId, directory }: ChatPlace,
): Promise<string> {
  const title = context.chat(chatId)?.title ?? '';
  const { signal } = env.eventsAbort;
  const { data, error } = await env.runtime.client.session.create({ directory, title }, { signal });
  if (!data?.id) throw new Error('session.create failed', { cause: error });
  return data.id;
}

/** Null when nothing was said. */
function transcriptOf({ context, sessions }: TurnServices, chatId: string): string | null {
  const revertedFrom = context.chat(chatId)?.revertedFrom;
  const lines = transcriptLines(visibleMessages(sessions.snapshotMessages(chatId), revertedFrom));
  if (lines.length === 0) return null;
  const conversation = transcriptTail(lines, TRANSCRIPT_CHARS);
  return `This continues a conversation from another task. Earlier conversation:\n\n${conversation}`;
}
