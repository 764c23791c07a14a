import { expect, test } from 'vitest';
import { scrubEvent, scrubValue } from './scrub-event.ts';

test('an event keeps what explains the failure and nothing of who had it', () => {
  const event = {
    message: 'ENOENT /home/me/a',
    user: { id: '7' },
    server_name: 'my-laptop',
    request: {
      method: 'GET',
      url: 'https://host.example/a?b=c',
      headers: { Authorization: 'x', cookie: 'y', Accept: '*/*' },
      data: 'z',
    },
    extra: {
      'X-Api-Key': 1,
      sortKey: 'a',
      tokens: 5,
      url: '/a?b',
      files: { '/home/me/b': true },
    },
    sdkProcessingMetadata: { user: 'kept here' },
  };
  const before = structuredClone(event);
  expect(scrubEvent(event, { homeDir: '/home/me' })).toEqual({
    message: 'ENOENT ~/a',
    request: {
      method: 'GET',
      url: 'https://host.example/a?[redacted]',
      headers: { Accept: '*/*' },
    },
    extra: {
      'X-Api-Key': '[redacted]',
      sortKey: '[redacted]',
      tokens: 5,
      url: '/a?[redacted]',
      files: { '~/b': true },
    },
    sdkProcessingMetadata: { user: 'kept here' },
  });
  expect(event).toEqual(before);
  expect(scrubEvent({ request: { headers: { cookie: 'y' } } }, {})).toEqual({ request: {} });
});

test('what an event holds twice, or of itself, is sent once', () => {
  const shared = { a: 1 };
  const event: Record<string, unknown> = { user: 'me', one: shared, two: shared };
  event.self = event;
  expect(scrubEvent(event, {})).toEqual({ one: { a: 1 }, two: '[redacted]', self: '[redacted]' });
});

test('long lists and deep objects end, and none can change the copy’s prototype', () => {
  expect(scrubValue(Array(500).fill(1), {})).toHaveLength(200);
  const nested = (levels: number): unknown => (levels === 0 ? 'end' : [nested(levels - 1)]);
  expect(JSON.stringify(scrubValue(nested(12), {}))).toContain('end');
  expect(JSON.stringify(scrubValue(nested(13), {}))).toContain('[redacted]');
  expect(scrubValue(JSON.parse('{"__proto__":{"a":1},"b":2}'), {})).toStrictEqual({ b: 2 });
});
