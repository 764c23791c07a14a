import { get } from 'node:http';
import { expect, test } from 'vitest';
import { builtInAnswer } from './built-in-agent.ts';
import { listenOnLoopback } from './loopback-server.ts';
import type { ModelMessage } from './script.ts';
import { type StandInRouter, startStandInRouter } from './start.ts';

const CHAT = '/v1/chat/completions';

test.each([
  [CHAT, '"content":"Готово, "', '"prompt_tokens":7,"completion_tokens":5'],
  ['/v1/responses', '"delta":"Готово, "', '"input_tokens":7,"output_tokens":5'],
  ['/v1/messages', '"text":"Готово, "', '"usage":{"output_tokens":5'],
])('%s streams what the script says, and its price leaves the credits', async (path, ...parts) => {
  await using router = await startStandInRouter({
    credits: 3,
    script: [
      [
        { say: 'Готово, Вера' },
        { call: 'write', with: { filePath: 'a.txt' } },
        { usage: { inputTokens: 7, outputTokens: 5, cost: 0.25 } },
      ],
      [{ refuse: 429, retryAfter: '7' }],
    ],
  });
  const headers = { authorization: `Bearer ${router.issueKey().key}` };
  const text = await (await ask(router, headers, path)).text();
  for (const part of [...parts, '"cost":0.25', '"name":"write"']) expect(text).toContain(part);
  const refused = await ask(router, headers, path);
  expect([refused.status, refused.headers.get('retry-after')]).toEqual([429, '7']);
  const credits = await (await fetch(`${router.url}/v1/credits`, { headers })).json();
  expect(credits.data.balance).toBe(2.75);
});

test.each([
  ['under a name of the web', { host: 'rebound.example.org' }, 421],
  ['from a page of the web', { origin: 'https://example.org' }, 403],
])('nobody is answered %s', async (_, headers, status) => {
  await using router = await startStandInRouter();
  const answer = Promise.withResolvers<number | undefined>();
  get(`${router.url}/stand-in/users`, { headers }, response => {
    response.resume();
    answer.resolve(response.statusCode);
  }).on('error', answer.reject);
  expect(await answer.promise).toBe(status);
});

test('a real model gets the request under its own key, and its answer comes as it is', async () => {
  await using real = await listenOnLoopback({});
  const keys: unknown[] = [];
  real.answerWith(({ headers }, response) => {
    keys.push(headers.authorization);
    response.writeHead(keys.length === 1 ? 200 : 401, { 'content-type': 'text/event-stream' });
    response.end('data: [DONE]\n\n');
  });
  const modelServer = { url: `${real.url}/v1`, key: 'the real key' };
  await using router = await startStandInRouter({ modelServer });
  const headers = { authorization: `Bearer ${router.issueKey().key}` };
  expect(await (await ask(router, headers)).text()).toBe('data: [DONE]\n\n');
  // A 401 would sign the user out of the application.
  expect((await ask(router, headers)).status).toBe(403);
  expect(keys).toEqual(['Bearer the real key', 'Bearer the real key']);
});

test.each([
  ['was just asked for', []],
  ['was asked for before it was cut off', ['Продолжи прерванную задачу с учётом истории']],
])('without a script the agent writes the file that %s, over none that is there', (_, later) => {
  const tools = [
    { name: 'read', inputs: ['filePath'] },
    { name: 'write', inputs: ['content', 'filePath'] },
  ];
  const asked = ['Создай файл план.md с текстом «Отдых»', ...later];
  const messages: ModelMessage[] = asked.map(text => ({ role: 'user', text, calls: [] }));
  const results = ['<path>/work</path>\n<entries>\nплан.md\n\n(1 entries)', 'Wrote file.'];
  const calls = [];
  for (const text of results) {
    const request = { protocol: 'chat_completions', model: '', effort: null } as const;
    const answer = builtInAnswer({ ...request, streamed: true, messages, tools });
    const call = answer.find(step => 'call' in step);
    calls.push(call);
    const made = [{ id: '1', name: call?.call ?? '', input: call?.with ?? {} }];
    messages.push({ role: 'assistant', text: '', calls: made }, { role: 'tool', text, calls: [] });
  }
  expect(calls).toEqual([
    { call: 'read', with: { filePath: '.' } },
    { call: 'write', with: { filePath: 'план-2.md', content: 'Отдых' } },
  ]);
});

async function ask(
  { url }: StandInRouter,
  headers: Readonly<Record<string, string>>,
  path = CHAT,
): Promise<Response> {
  const body = JSON.stringify({ model: 'openai/stand-in-large', stream: true, messages: [] });
  return fetch(url + path, { method: 'POST', headers, body });
}
