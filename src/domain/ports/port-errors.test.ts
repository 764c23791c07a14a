import { expect, test } from 'vitest';
import {
  decodeIpcPortError,
  encodeIpcPortError,
  isPortErrorCode,
  portErrorCode,
  portErrorMessage,
  VerdalError,
} from './port-errors.ts';

const wrapper = "Error invoking remote method 'port:call': ";

test.each([
  ['a', true],
  ['remote-fork-outcome-unknown', true],
  ['a'.repeat(64), true],
  ['a'.repeat(65), false],
  ['unknown-Chat', false],
  ['unknown--chat', false],
  ['unknown-', false],
  ['-unknown', false],
  ['1st-chat', false],
  ['unknown_chat', false],
  ['unknown-chat\n', false],
  [undefined, false],
])('%j is a code: %s', (value, valid) => {
  expect(isPortErrorCode(value)).toBe(valid);
});

test('code and message survive the way to the page', () => {
  const sent = new VerdalError('settings-conflict', 'the "theme"\nwas changed elsewhere');
  const received = new Error(`${wrapper}Error: ${encodeIpcPortError(sent)}`);
  expect(portErrorCode(received)).toBe(sent.code);
  expect(portErrorMessage(received)).toBe(sent.message);
});

test.each(['["a","b","c"]', '["Not-a-code","b"]', '["a",1]', '{"length":2}', 'no json'])(
  'a damaged coded text is only text: %s',
  damaged => {
    const text = `tarn-port-error/1:${damaged}`;
    expect(decodeIpcPortError(text)).toBeUndefined();
    expect(portErrorMessage(new Error(wrapper + text))).toBe(text);
  },
);

test.each([
  ['application-closing', 'application-closing'],
  ['remote: unknown port method', 'unknown-port-method'],
  ['not an unknown port method', undefined],
  ['invalid call: Unknown remote chat chat_1', 'unknown-chat'],
  ['unknown-remote chat', 'unknown-chat'],
  ['unknown chats', undefined],
  ['invalid call: unregistered attachment', 'unregistered-attachment'],
  ['unregistered attachment', undefined],
  ['settings.save failed: settings-conflict', 'settings-conflict'],
  ['the server said: approval-code-invalid', 'approval-code-invalid'],
  ["ENOENT: no such file or directory, open '/x'", undefined],
])('a plain message names its case: %s', (message, code) => {
  expect(portErrorCode(new Error(message))).toBe(code);
});

test('a value that is no error has a message but no code', () => {
  expect(portErrorMessage('unknown-chat')).toBe('unknown-chat');
  expect(portErrorCode('unknown-chat')).toBeUndefined();
});
