import { expect, test } from 'vitest';
import { bindCommandToLoopback, linuxPreviewCommand } from './guest-commands.ts';

test.each([
  [
    ['serve', '--hostname', '0.0.0.0', '--port', '0'],
    ['serve', '--hostname', '127.0.0.1', '--port', '0'],
  ],
  [
    ['serve', '--hostname'],
    ['serve', '--hostname'],
  ],
  [['serve'], ['serve']],
])('%j listens on the loopback as %j', (command, bound) => {
  expect(bindCommandToLoopback(command)).toEqual(bound);
});

test('only a bare name of a program is looked up by a shell', () => {
  expect(linuxPreviewCommand(['./bin/serve', '$x'])).toEqual(['./bin/serve', '$x']);
  expect(linuxPreviewCommand(['yarn', 'a b']).slice(-2)).toEqual(['yarn', 'a b']);
  expect(() => linuxPreviewCommand([])).toThrow('empty command');
});
