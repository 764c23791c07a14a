/** Whose call has just reached the application's tools: all chats come with the same token. */
import { setTimeout as wait } from 'node:timers/promises';
import { isRecord } from '../../../shared/is-record.ts';
import { type EngineToolPart, toolInput } from '../opencode/engine-records.ts';
import type { AgentContext } from './agent-context.ts';
import type { SessionState } from './session-state.ts';
import { argsKey } from './settings-keys.ts';

/** The engine may tell of a step a moment after the step's call has arrived. */
const CALLER_WAIT_MS = 2000;
const LOOK_AGAIN_MS = 50;
/** A step that runs stands in one of the newest messages. */
const MESSAGES_WITH_STEPS = 3;

export interface RunningStep {
  /** The chat's own session, whichever of its agents makes the call. */
  readonly root: string;
  readonly busy: boolean;
}

/** The steps that run this tool with these arguments now. `tool` is the engine's name of it. */
export function stepsOf(context: AgentContext, tool: string, args: unknown): RunningStep[] {
  const steps: RunningStep[] = [];
  for (const [sessionId, state] of context.sessions) {
    const calls = runningCalls(state, tool).filter(call => sameArguments(call, args));
    const root = calls.length > 0 ? context.rootIdOf(sessionId) : null;
    const chatId = root === null ? undefined : context.sessions.get(root)?.chatId;
    if (root === null || chatId === undefined) continue;
    const busy = context.isChatBusy(chatId);
    for (const _ of calls) steps.push({ root, busy });
  }
  return steps;
}

export function callersOf(context: AgentContext, tool: string, args: unknown): readonly string[] {
  const busy = stepsOf(context, tool, args).filter(step => step.busy);
  return [...new Set(busy.map(({ root }) => root))];
}

/** The own session of the only chat at work; null when it isn't the only one. */
export function soleActiveSessionId(context: AgentContext): string | null {
  const active = [...context.chatToSession].filter(
    ([chatId, sid]) => context.sessions.has(sid) && context.isChatBusy(chatId),
  );
  const [only] = active;
  return only && active.length === 1 ? only[1] : null;
}

/** The session that makes the call, where that can be told at once. */
export function plainCaller(
  context: AgentContext,
  requested: string | null | undefined,
  tool?: string,
  args?: unknown,
): string | null {
  if (requested && context.sessions.has(requested)) return requested;
  if (tool === undefined) return soleActiveSessionId(context);
  const granted = context.lane.claim(tool);
  if (granted !== null) return granted;
  const sole = soleActiveSessionId(context);
  if (sole === null) return null;
  const steps = stepsOf(context, tool, args);
  // A chat that was stopped can still have a call under way: it is not the busy chat's.
  const isOfAnother = steps.some(step => !step.busy) && !steps.some(({ root }) => root === sole);
  return isOfAnother ? null : sole;
}

/** Waits for the engine to tell of the step, where that is needed to know the caller. */
export async function callerSession(
  context: AgentContext,
  requested: string | null | undefined,
  tool?: string,
  args?: unknown,
  signal?: AbortSignal,
): Promise<string | null> {
  const caller = plainCaller(context, requested, tool, args);
  if (caller !== null || tool === undefined || soleActiveSessionId(context) !== null) return caller;
  const deadline = Date.now() + CALLER_WAIT_MS;
  while (!signal?.aborted) {
    const callers = callersOf(context, tool, args);
    if (callers.length === 1) return callers[0] ?? null;
    if (callers.length > 1 || Date.now() >= deadline) return null;
    await wait(LOOK_AGAIN_MS);
  }
  return null;
}

function runningCalls({ order, parts }: SessionState, tool: string): readonly EngineToolPart[] {
  return order
    .slice(-MESSAGES_WITH_STEPS)
    .flatMap(id => parts.get(id) ?? [])
    .filter(part => part.type === 'tool')
    .filter(part => part.tool === tool && ['pending', 'running'].includes(part.state.status));
}

/** A model may add arguments that the tool doesn't know: they never reach us. */
function sameArguments(call: EngineToolPart, args: unknown): boolean {
  const input = toolInput(call);
  const received = isRecord(args) ? Object.keys(args) : [];
  const compared =
    received.length === 0
      ? input
      : Object.fromEntries(Object.entries(input).filter(([key]) => received.includes(key)));
  return argsKey(compared) === argsKey(args);
}
