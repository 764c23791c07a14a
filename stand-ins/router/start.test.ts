import { expect, test } from 'vitest';
import { startStandInRouter } from './start.ts';

test('streams what the script says, with tool calls, usage and a price', async () => {
  await using router = await startStandInRouter({
    script: [
      [{ think: 'Hm.' }, { say: 'Готово, Вера' }, { call: 'write', with: { filePath: 'a.txt' } }],
      [{ refuse: 429, retryAfter: '7' }],
    ],
  });
  const { key } = router.issueKey();
  const headers = { authorization: `Bearer ${key}` };
  const ask = () =>
    fetch(`${router.url}/v1/chat/completions`, {
      method: 'POST',
      headers,
      body: JSON.stringify({ model: 'openai/stand-in-large', stream: true, messages: [] }),
    });
  const lines = (await (await ask()).text()).split('\n\n').filter(Boolean);
  expect(lines.pop()).toBe('data: [DONE]');
  expect(lines.join()).toContain('"content":"Готово, "');
  expect((await ask()).headers.get('retry-after')).toBe('7');
  const credits = await (await fetch(`${router.url}/v1/credits`, { headers })).json();
  expect(credits.data.balance).toBeLessThan(25);
});
