/** Answers on their way to the engine. */
import type { EnginePermission } from '../../opencode/engine-records.ts';
import type { EngineRuntime } from '../../opencode/runtime/engine-runtime.ts';
import { replyToRuntime } from '../../opencode/runtime/runtime-requests.ts';
import { ENGINE_REQUEST_TIMEOUT_MS } from '../agent-context.ts';
import type { UserAnswer } from './permission-answer.ts';

const ERROR_TEXT_MAX = 200;

/**
 * An answer for the whole chat is remembered here and never given to the engine, which would keep it
 * beyond a change of the settings. With a note the agent goes on after a refusal; else its turn ends.
 */
export function replyToPermission(
  runtime: EngineRuntime,
  directory: string,
  id: string,
  { decision, note }: UserAnswer,
): Promise<boolean> {
  const message = note.trim();
  const body = { reply: engineReply(decision), ...(message !== '' && { message }) };
  return send(runtime, directory, `/permission/${encodeURIComponent(id)}/reply`, body);
}

/** Fails when the engine doesn't take the answer, or when there is no use in trying again. */
export async function answerRequest(
  runtime: EngineRuntime,
  directory: string,
  { id, sessionID }: EnginePermission,
  answer: UserAnswer,
  assertCurrent: () => void,
): Promise<void> {
  if (await replyToPermission(runtime, directory, id, answer)) return;
  assertCurrent();
  // The way of earlier engines.
  const { error } = await runtime.client.permission.respond(
    { sessionID, permissionID: id, directory, response: engineReply(answer.decision) },
    { signal: AbortSignal.timeout(ENGINE_REQUEST_TIMEOUT_MS) },
  );
  if (!error) return;
  const reason = error instanceof Error ? error.message : JSON.stringify(error);
  throw new Error(`permission reply failed: ${reason.slice(0, ERROR_TEXT_MAX)}`);
}

export function replyToQuestion(
  runtime: EngineRuntime,
  directory: string,
  id: string,
  answers: readonly (readonly string[])[],
): Promise<boolean> {
  return send(runtime, directory, `/question/${encodeURIComponent(id)}/reply`, { answers });
}

export function rejectQuestion(
  runtime: EngineRuntime,
  directory: string,
  id: string,
): Promise<boolean> {
  return send(runtime, directory, `/question/${encodeURIComponent(id)}/reject`, {});
}

function engineReply(decision: UserAnswer['decision']): 'once' | 'reject' {
  return decision === 'reject' ? 'reject' : 'once';
}

function send(
  runtime: EngineRuntime,
  directory: string,
  route: string,
  body: unknown,
): Promise<boolean> {
  return replyToRuntime(runtime, route, directory, body, ENGINE_REQUEST_TIMEOUT_MS);
}
