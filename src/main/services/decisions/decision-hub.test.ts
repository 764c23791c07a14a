import { expect, test, vi } from 'vitest';
import { agentProfile } from '../../../../test/support/agent/agent-profile.ts';
import {
  answer,
  chat,
  decisionRecord,
  permission,
} from '../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import type { DecisionRecord } from '../../../domain/chats/chat-records.ts';
import type { MessagePart, QuestionPart } from '../../../domain/chats/message-parts.ts';
import { assertDecisionDelegation } from '../../../domain/decisions/decision-rules.ts';
import type { DecisionsSnapshot } from '../../../domain/decisions/decisions.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { DecisionHub } from './decision-hub.ts';

const DAY = 24 * 60 * 60 * 1000;
const MODEL = { modelId: 'm', reasoningEffort: null };
const reply = (confidence: number, answers: readonly unknown[] = ['Keep']) =>
  JSON.stringify({ answers, confidence, reason: 'It is safer' });

test('an agent that is sure answers for the user, and is remembered with its reason', async () => {
  const { hub, says, completions, answered, store } = openedHub();
  says(question());
  completions.push(reply(0.6));
  await hub.delegate('q', 'lead');
  const by = { kind: 'agent', agentId: 'lead', name: 'Lead', ...MODEL } as const;
  expect(answered).toEqual([['chat', 'q', [['Keep']], by]]);
  expect(hub.snapshot().open).toMatchObject([{ delegation: { status: 'thinking' } }]);

  says(question({ answers: [['Keep']], answeredBy: by }));
  const record = { id: 'q', outcome: 'answered', answer: ['Keep'], by, reason: 'It is safer' };
  expect(hub.snapshot()).toMatchObject({ open: [], records: [record] });
  expect(store.listDecisions(0, 9)).toMatchObject([record]);
});

test.each([
  ['is not sure', reply(0.59), { status: 'unsure', reason: 'It is safer', suggestion: [['Keep']] }],
  ['says nothing usable', 'Keep it', { status: 'failed' }],
  ['cannot be reached', new Error('offline'), { status: 'failed', reason: 'offline' }],
])('the user decides when the agent %s', async (_, said, delegation) => {
  const { hub, says, completions, answered } = openedHub();
  says(question());
  completions.push(said);
  await hub.delegate('q', 'lead');
  expect(answered).toEqual([]);
  expect(hub.snapshot().open).toMatchObject([{ delegation }]);
  completions.push(reply(1));
  await hub.delegate('q', 'other');
  expect(answered).toHaveLength(1);
});

test('a reply to a question that was asked anew is dropped', async () => {
  const { hub, says, completions, answered } = openedHub();
  says(question());
  const late = Promise.withResolvers<string>();
  completions.push(late.promise);
  const delegated = hub.delegate('q', 'lead');
  await hub.delegate('q', 'lead');
  await expect(hub.delegate('q', 'other')).rejects.toThrow('decision-delegation-in-progress');
  says(question({ askedAt: 2 }));
  late.resolve(reply(1));
  await delegated;
  expect(answered).toEqual([]);
  expect(hub.snapshot().open).toMatchObject([{ delegation: null }]);
});

test('only an open question of this computer can be handed to an agent that exists', async () => {
  const { hub, says, saysIn } = openedHub();
  const executionTarget = { kind: 'remote', connectionId: 'c', directory: '/srv' } as const;
  const settings = { ...DEFAULT_TASK_SETTINGS, executionTarget };
  hub.onAgentEvent({ type: 'chat.updated', chat: chat('server', { settings }) });
  says(question(), permission());
  saysIn('server', question());
  const refusal = (id: string, agent = 'lead') => hub.delegate(id, agent).catch(({ code }) => code);
  expect(await refusal('gone')).toBe('decision-already-settled');
  expect(await refusal('p')).toBe('decision-permission-user-only');
  expect(await refusal('q', 'gone')).toBe('decision-agent-missing');
  expect(await refusal('server:q')).toBe('remote-decision-delegation-requires-server-authority');
  hub.dispose();
  expect(await refusal('q')).toBe('decision-hub-disposed');
});

test('a rule hands each new question of its folder to its agent once', async () => {
  const { hub, says, completions, emitted, log } = openedHub({
    rules: { '': 'lead', constructor: 'x' },
  });
  completions.push(new Error('offline'), reply(0.1));
  says(question(), permission());
  await vi.waitFor(() => expect(log).toHaveBeenCalledOnce());
  await settled();
  says(question({ id: 'next' }), question(), permission());
  await settled();
  expect(completions).toEqual([]);
  const statuses = emitted
    .at(-1)
    ?.open.map(decision => (decision.kind === 'question' ? decision.delegation?.status : null));
  expect(statuses).toEqual(['failed', 'unsure', null]);
  expect(hub.snapshot()).toEqual(emitted.at(-1));
});

test('what changes together is told once, and what changes nothing not at all', async () => {
  const { hub, says, emitted } = openedHub();
  await settled();
  expect(emitted).toHaveLength(1);
  says(question());
  says(question(), question({ id: 'next' }));
  await settled();
  expect(emitted).toHaveLength(2);
  says(question(), question({ id: 'next' }));
  await settled();
  expect(emitted).toHaveLength(2);
  says(question());
  hub.dispose();
  await settled();
  expect(emitted).toHaveLength(2);
});

test('decisions are remembered for a week, but never those of a removed chat', async () => {
  const now = Date.now();
  const old = [
    decisionRecord('old', 'chat', now - 8 * DAY),
    decisionRecord('new', 'chat', now - DAY),
  ];
  const { hub, says, store } = openedHub({ records: old });
  expect(store.listDecisions(0, 9).map(({ id }) => id)).toEqual(['new']);
  says(question());
  says(question({ dismissed: true }));
  says(question({ id: 'open' }));
  expect(hub.snapshot().records.map(({ id }) => id)).toEqual(['q', 'new']);
  store.removeChat('chat');
  hub.onAgentEvent({ type: 'chat.removed', chatId: 'chat' });
  expect(hub.snapshot()).toEqual({ open: [], records: [] });
  expect(store.listDecisions(0, 9)).toEqual([]);
});

function question(fields: Partial<QuestionPart> = {}): QuestionPart {
  const options = [{ label: 'Keep', description: '' }];
  return {
    type: 'question',
    id: 'q',
    questions: [{ header: 'Files', question: 'Which?', options, multiple: false, custom: false }],
    answers: null,
    askedAt: 1,
    ...fields,
  };
}

interface HubSetup {
  readonly rules?: Readonly<Record<string, string>>;
  readonly records?: readonly DecisionRecord[];
}

/** Follows a chat that works; its agents reply with what stands in `completions`, in order. */
function openedHub({ rules = {}, records = [] }: HubSetup = {}) {
  const { store } = openedStore();
  for (const record of records) store.putDecision(record);
  const completions: (string | Error | Promise<string>)[] = [];
  const answered: unknown[] = [];
  const emitted: DecisionsSnapshot[] = [];
  const log = vi.fn();
  const hub = new DecisionHub({
    store,
    messages: chatId => store.listMessages(chatId),
    async answer(...answer) {
      answered.push(answer);
    },
    agents: () => [agentProfile('lead', 'Lead'), agentProfile('other', 'Other')],
    rules: () => rules,
    assertDelegation: ({ executionTarget }) => assertDecisionDelegation(executionTarget),
    modelFor: () => MODEL,
    async complete() {
      const said = completions.shift();
      if (said === undefined || said instanceof Error) throw said;
      return said;
    },
    emit: snapshot => void emitted.push(snapshot),
    log,
  });
  hub.onAgentEvent({ type: 'chats.reset', chats: [chat('chat', { status: 'running' })] });
  const saysIn = (chatId: string, ...parts: readonly MessagePart[]) =>
    hub.onAgentEvent({ type: 'message.updated', chatId, message: { ...answer('m', ''), parts } });
  return {
    hub,
    store,
    completions,
    answered,
    emitted,
    log,
    saysIn,
    says: (...parts: readonly MessagePart[]) => saysIn('chat', ...parts),
  };
}

function settled(): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, 20));
}
