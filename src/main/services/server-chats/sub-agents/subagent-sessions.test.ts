import { expect, test } from 'vitest';
import { type SubagentServices, SubagentSessions } from './subagent-sessions.ts';

const DIRECTORY = '/work';

interface Session {
  readonly id: string;
  readonly parentID: string;
  readonly directory?: string;
  readonly updated?: number;
}

/** The chat's own session is "own". */
function subagentsOf(sessions: readonly Session[]) {
  const listed = sessions.map(({ id, parentID, directory = DIRECTORY, updated = 1 }, created) => ({
    ...{ id, parentID, directory, title: id, time: { created, updated } },
  }));
  const reads: string[] = [];
  const unreadable = new Set<string>();
  const session = {
    // An odd engine that lists what isn't asked for.
    children: async ({ sessionID }: { readonly sessionID: string }) => ({
      data: listed.filter(({ parentID, id }) => parentID === sessionID || id.startsWith('odd')),
    }),
    async messages({ sessionID }: { readonly sessionID: string }) {
      reads.push(sessionID);
      return unreadable.has(sessionID) ? { error: 'broken' } : { data: [] };
    },
  };
  const binding = {
    ...{ chatId: 'chat', connectionId: 'server', sessionId: 'own', directory: DIRECTORY },
    ...{ environmentId: null, generation: 1 },
  };
  const context = { binding, client: { v2: { session } } };
  const subagents = new SubagentSessions({
    context: async () => context,
    assertCurrent: () => {},
    mapping: () => ({ hostPath: () => null }),
    rubCatalog: () => true,
  } as unknown as SubagentServices);
  return { subagents, reads, unreadable };
}

const chain = (levels: number): Session[] =>
  Array.from({ length: levels }, (_, level) => ({
    id: `level${level + 1}`,
    parentID: level === 0 ? 'own' : `level${level}`,
  }));
const siblings = (count: number): Session[] =>
  Array.from({ length: count }, (_, index) => ({ id: `one${index}`, parentID: 'own' }));

test.each([
  ['seven levels are read', chain(7), 7, undefined],
  ['an eighth may have more below it', chain(8), 8, 'remote-subagent-depth-limit'],
  ['a hundred are read', siblings(100), 100, undefined],
  ['of more the newest are', siblings(101), 100, 'remote-subagent-scope-limit'],
  [
    'others in the answer are no subagents of the chat',
    [
      { id: 'odd1', parentID: 'another' },
      { id: 'odd2', parentID: 'own', directory: '/elsewhere' },
    ],
    0,
    undefined,
  ],
])('%s, and only who needs them all fails otherwise', async (_, sessions, count, failure) => {
  const { subagents } = subagentsOf(sessions);
  const tree = await subagents.tree('chat');
  expect(tree.sessions).toHaveLength(count);
  expect(tree.sessions.at(-1)?.id).toBe(count > 0 ? sessions.at(-1)?.id : undefined);
  const all = subagents.children('chat', true);
  if (failure === undefined) expect(await all).toHaveLength(count);
  else await expect(all).rejects.toThrow(failure);
});

test('what a subagent took is read again only once it has changed, or could not be read', async () => {
  const { subagents, reads, unreadable } = subagentsOf(siblings(2));
  unreadable.add('one1');
  const tree = await subagents.tree('chat');
  const unknown = { cost: null, inputTokens: 0, outputTokens: 0 };
  expect(await subagents.subagentSpend('chat', tree)).toEqual([unknown]);
  unreadable.clear();
  expect(await subagents.subagentSpend('chat', tree)).toEqual([]);
  const [first, ...others] = tree.sessions;
  if (!first) throw new Error('no subagent');
  const changed = { ...first, time: { ...first.time, updated: 2 } };
  await subagents.subagentSpend('chat', { sessions: [changed, ...others] });
  expect(reads).toEqual(['one0', 'one1', 'one1', 'one0']);
});
