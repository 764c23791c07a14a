import { expect, test } from 'vitest';
import { UsageScanner } from './usage-scanner.ts';

const PICTURE = 'ы'.repeat(3 * 1024 * 1024);

test.each([
  [
    'a stream that counts at its end',
    'data: {"id":"a","usage":null}\n\ndata: {"id":"a","usage":{"cost":"0.1"}}\n\ndata: [DONE]\n',
    { id: 'a', usage: { cost: '0.1' } },
  ],
  [
    'a stream that counts what went in and what came out apart',
    'event: message_start\r\ndata: {"message":{"id":"ы","usage":{"input_tokens":7,"output_tokens":1}}}\r\n\r\ndata:{"usage":{"output_tokens":5}}\r\n',
    { id: 'ы', usage: { input_tokens: 7, output_tokens: 5 } },
  ],
  [
    'a stream whose last event holds the whole answer',
    'data: {"response":{"id":"r","usage":null}}\ndata: {"response":{"id":"r","usage":{"input_tokens":1}}}',
    { id: 'r', usage: { input_tokens: 1 } },
  ],
  [
    'a whole answer',
    '{"id":"w","usage":{"prompt_tokens":1}}',
    { id: 'w', usage: { prompt_tokens: 1 } },
  ],
  [
    'a whole answer with a large picture',
    `{"id":"w","picture":"${PICTURE}","usage":{"prompt_tokens":1}}`,
    { id: null, usage: { prompt_tokens: 1 } },
  ],
  [
    'an event with a large picture',
    `data: {"response":{"picture":"${PICTURE}","usage":{"details":{},"input_tokens":1}},"number":2}\n\n`,
    { id: null, usage: { details: {}, input_tokens: 1 } },
  ],
  [
    'an answer that only speaks of usage',
    'data: {"id":"a","text":"\\"usage\\":{}"}\n"usage"\n{"usage"',
    null,
  ],
])('reads %s, however it is cut', (_, answer, usage) => {
  const bytes = Buffer.from(answer);
  for (const size of bytes.length > 1000 ? [65_536] : [1, 7, bytes.length]) {
    const scanner = new UsageScanner();
    for (let at = 0; at < bytes.length; at += size) scanner.push(bytes.subarray(at, at + size));
    expect(scanner.finish()).toEqual(usage);
  }
});
