import { expect, test } from 'vitest';
import {
  parseRemoteWorkspacePath,
  remoteRelativePath,
  remoteWorkspacePath,
} from './remote-workspace-path.ts';

test.each([
  ['', 'tarn-remote://Chat_1/'],
  ['my file.txt', 'tarn-remote://Chat_1/my%20file.txt'],
  ["a/50%/#1?(й)'", "tarn-remote://Chat_1/a/50%25/%231%3F(%D0%B9)'"],
])('the file "%s" has one address', (relative, address) => {
  expect(remoteWorkspacePath('Chat_1', relative)).toBe(address);
  expect(parseRemoteWorkspacePath(address)).toEqual({ chatId: 'Chat_1', relative });
});

test.each([
  ['file:///etc/passwd', 'unsafe-remote-workspace-uri'],
  ['tarn-remote://c1/a/../b', 'unsafe-remote-workspace-uri'],
  ['tarn-remote://c1/a%2Fb', 'unsafe-remote-workspace-uri'],
  ['tarn-remote://c1/%2e%2E/b', 'unsafe-remote-workspace-uri'],
  ['tarn-remote://c1:80/a', 'unsafe-remote-workspace-uri'],
  ['tarn-remote://me@c1/a', 'unsafe-remote-workspace-uri'],
  ['tarn-remote://c1/a?b', 'unsafe-remote-workspace-uri'],
  ['tarn-remote://c1/a%', 'unsafe-remote-workspace-uri'],
  ['tarn-remote://c1/..', 'unsafe-remote-relative-path'],
  ['tarn-remote://c1/a%00', 'unsafe-remote-relative-path'],
  ['tarn-remote://c1/my file.txt', 'noncanonical-remote-workspace-uri'],
  ['tarn-remote://c1/%61', 'noncanonical-remote-workspace-uri'],
  ['tarn-remote://c1', 'noncanonical-remote-workspace-uri'],
])('the address %s is refused', (address, code) => {
  expect(() => parseRemoteWorkspacePath(address)).toThrow(code);
});

test.each(['a//b', 'a/', '/a', 'a/./b', 'a\\b', 'a\u007f', '\ud800', 'a'.repeat(2049)])(
  'the path %j is refused',
  path => {
    expect(() => remoteRelativePath(path)).toThrow('unsafe-remote-relative-path');
  },
);

test('no address is written that could not be read again', () => {
  expect(() => remoteWorkspacePath('c1', 'й'.repeat(2000))).toThrow('unsafe-remote-relative-path');
  expect(() => remoteWorkspacePath('c/1')).toThrow('invalid-remote-chat-id');
});
