import { expect, test } from 'vitest';
import { toldPort } from './readiness.ts';

test.each([
  ['opencode server listening on http://127.0.0.1:4096', 4096],
  ['listening on https://0.0.0.0:80/ now', 80],
  ['listening on http://127.0.0.1:8', null],
  ['listening on http://127.0.0.1:409600', null],
  ['listening on http://127.0.0.1:4096, too', null],
  ['listening on HTTP://127.0.0.1:4096', null],
])('%s', (line, port) => {
  expect(toldPort(line)).toBe(port);
});
