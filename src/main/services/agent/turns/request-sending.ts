/**
 * Brings one request of a chat into the engine, once. A stop may come, the environment may end and the
 * chat may be put away while any step waits: each step looks again before the next one begins.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { isListed } from '../../../../domain/chats/chat-rules.ts';
import type { StopMark } from '../agent-context.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import { settingsKey } from '../environment/settings-keys.ts';
import { abortSession, isSessionAtWork, whenAborted } from '../sessions/engine-session.ts';
import type { SessionState } from '../sessions/session-state.ts';
import { type PreparedSession, prepareSession } from './chat-session.ts';
import { dropOpenSummary } from './open-summary.ts';
import { type ChatRequest, type RequestPlace, requestParts } from './request-parts.ts';
import type { TurnServices } from './turn-services.ts';

const ERROR_TEXT_MAX = 200;
const REQUEST_TIMEOUT = 408;
/** The engine takes a moment to begin with what it has accepted. */
const BEGIN_MS = 2000;
const LOOK_AGAIN_MS = 20;

type Parts = Awaited<ReturnType<typeof requestParts>>;

/** False: it was not sent, since the chat no longer wants it. Ends once the engine has taken it. */
export async function sendRequest(
  services: TurnServices,
  chatId: string,
  request: ChatRequest,
  mark: StopMark,
): Promise<boolean> {
  const { context, prompt, environment, sessions, undo } = services;
  /** Null: not to be sent any more. */
  const wanted = (): ChatRecord | null => {
    const chat = context.chat(chatId);
    const isStopped = !context.unstopped(mark) || context.cancelled.has(chatId);
    return chat && isListed(chat) && !isStopped ? chat : null;
  };

  const settings = wanted()?.settings;
  if (!settings) return false;
  undo.prepareSnapshots();
  const env = await environment.ensure(settings, chatId);
  if (!wanted()) return false;
  const directory = await prompt.directoryOf(env, chatId);
  if (!wanted()) return false;
  context.assertCurrent(env);
  const session = await prepareSession(services, { env, chatId, directory });
  const chat = wanted();
  if (!session || !chat) return false;
  const parts = await requestParts(services, { env, chat, directory }, request);
  if (!wanted()) return false;
  const system = await prompt.systemPromptFor(chat, directory);
  if (!wanted()) return false;
  await undo.snapshotBeforeRequest(chat);
  if (!wanted()) return false;
  const engineSession = { env, sessionID: session.sid, directory };
  await whenStoppedRequestIsOver(session.state);
  await whenAborted(engineSession);
  await dropOpenSummary(context, engineSession, session.state);
  if (!wanted()) return false;
  context.assertCurrent(env);

  const place = { env, chat, directory };
  session.state.stopped = false;
  session.state.awaitsRequest = false;
  session.state.awaitsTurn = true;
  // The end of an earlier turn may just have settled the chat.
  if (!context.isChatBusy(chatId)) context.patchChat(chatId, { status: 'running' });
  const known = new Set(session.state.order);
  const failure = await prompted(services, place, session, system, parts);
  if (failure) session.state.awaitsTurn = false;
  if (!wanted()) {
    void context.quiet(`late abort of ${chatId}`, abortSession(engineSession));
  }
  if (failure) throw failure;
  await whenStored(services, env, session, known);
  const sent = context.chat(chatId);
  if (sent?.revertedFrom) {
    sessions.dropUndone(session.state, sent.revertedFrom);
    context.patchChat(chatId, { revertedFrom: null });
    undo.dropRedo(chatId);
  }
  const isUpToDate = sent && settingsKey(sent.settings) === settingsKey(chat.settings);
  if (isUpToDate) context.liveSettingsDirty.delete(chatId);
  return true;
}

/** A request that was stopped before the engine began with it is stopped again when it does. */
async function whenStoppedRequestIsOver(state: SessionState): Promise<void> {
  const end = Date.now() + BEGIN_MS;
  while (state.stopped && state.awaitsTurn && Date.now() < end) await wait(LOOK_AGAIN_MS);
}

/**
 * Gives the engine a moment to store the message, so that the next one comes after it. A slow engine
 * needs longer: who must not lose the message keeps it until the feed shows it.
 */
async function whenStored(
  { context, sessions }: TurnServices,
  env: RunningEnvironment,
  { sid, state }: PreparedSession,
  known: ReadonlySet<string>,
): Promise<void> {
  const isThere = () =>
    state.order.some(
      id => !known.has(id) && state.messages.get(id)?.role === 'user' && state.parts.has(id),
    );
  const end = Date.now() + BEGIN_MS;
  while (!isThere() && context.isCurrent(env) && Date.now() < end) await wait(LOOK_AGAIN_MS);
  sessions.flushRebuilds(sid);
}

/** Why the engine didn't take the request, or may not have taken it. */
async function prompted(
  { context, prompt }: TurnServices,
  { env, chat, directory }: RequestPlace,
  { sid, state, transcript }: PreparedSession,
  system: string,
  parts: Parts,
): Promise<Error | null> {
  const earlier =
    transcript === null ? [] : [{ type: 'text', synthetic: true, text: transcript } as const];
  const { error, response } = await env.runtime.client.session
    .promptAsync(
      {
        sessionID: sid,
        directory,
        ...prompt.promptSettings(chat),
        ...(system !== '' && { system }),
        parts: [...earlier, ...parts],
      },
      { signal: env.eventsAbort.signal },
    )
    .catch((error: unknown) => ({ error, response: undefined }));
  if (!error) return null;
  const status = response?.status;
  if (status !== undefined && status !== REQUEST_TIMEOUT && status < 500) {
    return new Error(`prompt failed: ${JSON.stringify(error).slice(0, ERROR_TEXT_MAX)}`);
  }
  // A turn that runs keeps its chat, and with it the environment.
  const isAtWork = await context.quiet(
    `session status of ${chat.id}`,
    isSessionAtWork({ env, sessionID: sid, directory }),
  );
  if (isAtWork && context.isCurrent(env)) state.busy = true;
  return new Error('agent-prompt-outcome-unknown', { cause: error });
}
