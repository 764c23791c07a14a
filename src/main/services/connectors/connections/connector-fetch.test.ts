import { expect, test } from 'vitest';
import { fetchBounded } from './connector-fetch.ts';

const MEBIBYTE = 1024 ** 2;

test.each([
  ['an answer that never ends', 'application/json', 'x'.repeat(MEBIBYTE), 64],
  ['an event that never ends', 'text/event-stream', 'x'.repeat(MEBIBYTE), 64],
  ['events that never end', 'text/event-stream', `data: ${'x'.repeat(MEBIBYTE)}\r\n\r\n`, 100],
])('of %s, as much arrives as any message may have', async (_, type, piece, arrived) => {
  const endless = new ReadableStream({
    pull: controller => controller.enqueue(new TextEncoder().encode(piece)),
  });
  const headers = { 'content-type': type };
  const bounded = fetchBounded(async () => new Response(endless, { headers }));
  const { body } = await bounded('https://mail.example.org/mcp');
  let pieces = 0;
  try {
    for await (const _ of body ?? []) {
      pieces += 1;
      if (pieces === 100) break;
    }
  } catch (error) {
    expect(error).toMatchObject({ code: 'connector-server-failed' });
  }
  expect(pieces).toBe(arrived);
});
