import { expect, test } from 'vitest';
import type { ModelAnswer } from '../../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { shell } from '../../../../../test/support/agent/asking-agent.ts';
import { summary } from '../../../../../test/support/agent/followed-chat.ts';
import { startTestAgent } from '../../../../../test/support/agent/test-agent.ts';
import { killInTheMidst } from '../../../../../test/support/killed-process.ts';
import { killAll, processesWith } from '../../../../../test/support/processes.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { engineHome } from '../../opencode/engine-home.ts';

const TEST_AGENT = new URL('../../../../../test/support/agent/test-agent.ts', import.meta.url).href;

/** What the agent does for each message, and the first words of the chat at which the kill comes. */
const KILLED: Readonly<Record<string, { readonly answer: ModelAnswer; readonly cue: string }>> = {
  'Killed at once': { answer: [{ pause: 60_000 }], cue: 'Killed at once' },
  'Killed at work': { answer: [{ say: 'Look:' }, shell('sleep 60')], cue: '"kind":"shell"' },
  'Killed while it speaks': { answer: [{ say: 'Half' }, { pause: 60_000 }], cue: 'Half' },
};

test('nothing that was said is lost or said twice when the application or its engine is killed', async () => {
  const profile = temporaryFolder();
  let told: readonly string[] = [];
  await using router = await startStandInRouter({
    script({ tools, messages }) {
      if (tools.length === 0) return [{ say: 'Title' }];
      told = messages.flatMap(({ role, text }) => (role === 'user' ? text : []));
      return KILLED[told.at(-1) ?? '']?.answer ?? [{ say: 'Done' }];
    },
  });
  const { key } = router.issueKey();
  for (const [text, { cue }] of Object.entries(KILLED)) {
    await killInTheMidst(sending({ url: router.url, key, profile, text, cue }), () => {});
  }

  const lost = [
    'user: Killed at once',
    ...['user: Killed at work', 'error: Look:, tool'],
    ...['user: Killed while it speaks', 'error: Half'],
  ];
  {
    await using agent = await startTestAgent({ router, profile });
    const { service, store } = agent;
    const id = store.listChats()[0]?.id ?? '';
    const feed = () => store.listMessages(id).map(summary).filter(saysSomething);
    expect(service.context.chat(id)?.status).toBe('error');
    expect(feed()).toEqual(lost);

    await service.send(id, 'Killed while it speaks');
    await expect.poll(() => feed().at(-1)).toBe('running: Half');
    killAll(processesWith(`XDG_DATA_HOME=${engineHome(profile).dataHome}`));
    await agent.reached(id, 'error');
    lost.push(...lost.slice(-2));
    expect(feed()).toEqual(lost);
    expect(store.listMessages(id).at(-1)).toMatchObject({ interrupted: true });
  }
  await using agent = await startTestAgent({ router, profile });
  const id = agent.store.listChats()[0]?.id ?? '';
  await agent.service.send(id, 'Go on');
  const feed = await agent.reached(id, 'done');
  expect(feed.map(summary).filter(saysSomething)).toEqual([...lost, 'user: Go on', 'done: Done']);
  expect(told).toEqual(feed.flatMap(message => (message.role === 'user' ? message.text : [])));
});

/** Whether the engine had begun with its answer when it was killed at once is a matter of luck. */
function saysSomething(line: string): boolean {
  return line !== 'error: ';
}

/** A module that sends the text in the profile's only chat, and speaks up at the cue. */
function sending(facts: Readonly<Record<'url' | 'key' | 'profile' | 'text' | 'cue', string>>) {
  return `
    import { startTestAgent } from ${JSON.stringify(TEST_AGENT)};
    const { url, key, profile, text, cue } = ${JSON.stringify(facts)};
    const router = { url, issueKey: () => ({ key }) };
    const { service, store, newChat } = await startTestAgent({ router, profile });
    const { id } = store.listChats()[0] ?? newChat();
    service.context.events.subscribe(event => {
      if (event.type === 'message.updated' && JSON.stringify(event).includes(cue)) console.log(cue);
    });
    await service.send(id, text);
  `;
}
