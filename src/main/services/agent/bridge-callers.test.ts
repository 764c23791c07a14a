/** All chats reach the application's tools with one token: a call must never count as another chat's. */
import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { chat } from '../../../../test/support/chat-records.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { ChatStatus } from '../../../domain/chat-records.ts';
import { startTestAgent } from '../agent-service/fixtures/test-agent.ts';
import { enginePart } from '../opencode/engine-records.ts';
import type { AgentContext } from './agent-context.ts';
import { callerSession, plainCaller } from './bridge-callers.ts';
import { newSessionState } from './session-state.ts';

const TOOL = 'host_ui_show';

test('of two busy chats, the one whose step has these arguments makes the call', async () => {
  const context = await contextWith({ one: 'running', two: 'awaiting' });
  runStep(context, 'one', { file: 'a', added: 'by the model' });
  runStep(context, 'two', { file: 'b', title: 'B' });
  expect(await callerSession(context, null, TOOL, { title: 'B', file: 'b' })).toBe('two');
  expect(await callerSession(context, null, TOOL, { file: 'a' })).toBe('one');

  runStep(context, 'two', { file: 'a' });
  expect(await callerSession(context, null, TOOL, { file: 'a' })).toBeNull();
});

test('waits for the engine to tell of the step, until the call is given up', async () => {
  const context = await contextWith({ one: 'running', two: 'running' });
  const late = callerSession(context, null, TOOL, { file: 'late' });
  setTimeout(() => runStep(context, 'two', { file: 'late' }), 100);
  expect(await late).toBe('two');
  const givenUp = callerSession(context, null, TOOL, { file: 'never' }, AbortSignal.timeout(100));
  expect(await givenUp).toBeNull();
});

test('a call that a stopped chat left behind is not the busy chat’s', async () => {
  const context = await contextWith({ busy: 'running', stopped: 'stopped' });
  expect(plainCaller(context, 'unknown', TOOL, {})).toBe('busy');
  runStep(context, 'stopped', { file: 'a' });
  expect(plainCaller(context, null, TOOL, { file: 'a' })).toBeNull();
  runStep(context, 'busy', { file: 'a' });
  expect(plainCaller(context, null, TOOL, { file: 'a' })).toBe('busy');
});

test('the calls of a tool arrive in the order in which they were let through', async () => {
  const context = await contextWith({ one: 'running', two: 'running' });
  context.lane.grant(TOOL, 'two');
  context.lane.grant(TOOL, 'one');
  expect(plainCaller(context, null, 'host_other')).toBeNull();
  expect(plainCaller(context, null, TOOL)).toBe('two');
  expect(plainCaller(context, null, TOOL)).toBe('one');
});

test('the step of a subagent is its chat’s, unless it lies too deep', async () => {
  const context = await contextWith({ one: 'running', two: 'running' });
  let parent = 'one';
  for (const depth of [1, 2, 3, 4, 5]) {
    const id = `subagent ${depth}`;
    context.sessions.set(id, newSessionState('one', [], parent));
    runStep(context, id, { depth });
    parent = id;
  }
  expect(await callerSession(context, null, TOOL, { depth: 4 })).toBe('one');
  const tooDeep = callerSession(context, null, TOOL, { depth: 5 }, AbortSignal.timeout(100));
  expect(await tooDeep).toBeNull();
});

/** Every chat with a session of the same name. */
async function contextWith(chats: Readonly<Record<string, ChatStatus>>): Promise<AgentContext> {
  const router = await startStandInRouter();
  onTestFinished(() => router[Symbol.asyncDispose]());
  const { service, store } = await startTestAgent({ router, profile: temporaryFolder() });
  onTestFinished(() => store.close());
  const { context } = service;
  for (const [id, status] of Object.entries(chats)) {
    store.putChat(chat(id, { status }), id);
    context.sessions.set(id, newSessionState(id));
    context.chatToSession.set(id, id);
  }
  return context;
}

function runStep({ sessions }: AgentContext, sessionID: string, input: object): void {
  const state = sessions.get(sessionID);
  const id = `${state?.order.length}`;
  const part = enginePart({
    id,
    sessionID,
    messageID: id,
    type: 'tool',
    tool: TOOL,
    callID: id,
    state: { status: 'running', input, time: { start: 0 } },
  });
  state?.parts.set(id, [part]);
  state?.order.push(id);
}
