import { expect, test, vi } from 'vitest';
import {
  checkAttachmentList,
  unavailableRemoteControl,
  uploadFiles,
  wrapRemotePort,
} from './distant-ports.ts';

const CONNECTOR = { id: 'own', name: 'Own', enabled: true, url: 'https://own.test/mcp' };

test('uploads what fits, one after another, and loses only the file that fails', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const files = [
    new File(['1'], 'a'),
    new File([], 'empty'),
    new File(['2'], 'b'),
    new File(['3'], ''),
  ];
  const upload = async (file: File, name: string) => {
    if (name === 'b') throw new Error('lost');
    return [{ id: name, name, kind: 'file' as const, size: file.size }];
  };
  const uploaded = await uploadFiles(files, upload);
  expect(uploaded.map(({ name }) => name)).toEqual(['a', 'pasted.png']);
  expect(warn).toHaveBeenCalledTimes(2);
  expect(checkAttachmentList(uploaded, 'host-upload')).toEqual(uploaded);
  expect(() => checkAttachmentList([{ id: 'a' }], 'host-upload')).toThrow(
    'host-upload-invalid-answer',
  );
});

test('sends the token of a connector as its header', async () => {
  const configureConnector = vi.fn(async (..._: readonly unknown[]) => {});
  const port = wrapRemotePort({ configureConnector });
  await port.configureConnector('c', '/', {
    ...CONNECTOR,
    bearerToken: 't',
    headers: { 'X-Team': 'a' },
  });
  const headers = { 'X-Team': 'a', Authorization: 'Bearer t' };
  expect(configureConnector).toHaveBeenLastCalledWith('c', '/', { ...CONNECTOR, headers });
});

test.each([
  ['a header that says the same', { headers: { authorization: 'x' } }, 'without an authorization'],
  ['a command', { url: '', command: ['run'] }, 'without an authorization'],
  ['no room for another header', { headers: eightHeaders() }, 'the header limit'],
  ['a reference to a file', { bearerToken: '{file:/etc/passwd}' }, 'bearerToken'],
  ['an address in the clear', { url: 'http://own.test' }, 'url'],
])('sends no token with %s', async (_, change, message) => {
  const configureConnector = vi.fn(async (..._: readonly unknown[]) => {});
  const port = wrapRemotePort({ configureConnector });
  const input = { ...CONNECTOR, bearerToken: 't', ...change };
  await expect(port.configureConnector('c', '/', input)).rejects.toThrow(message);
  expect(configureConnector).not.toHaveBeenCalled();
});

test('tells that the remote control of another computer is off, and drives none', async () => {
  const port = unavailableRemoteControl();
  expect(await port.state()).toMatchObject({ status: 'off' });
  await expect(port.enable()).rejects.toThrow('remote-control-method-unavailable');
});

function eightHeaders(): Record<string, string> {
  return Object.fromEntries(Array.from({ length: 8 }, (_, index) => [`X-${index}`, 'a']));
}
