import { mkdirSync } from 'node:fs';
import { expect, test } from 'vitest';
import { disposableFolder } from '../../../../test/support/disposable-folder.ts';
import { windowsFilter } from './native-dialogs.ts';
import { WindowsKeyring, writeCall } from './native-keyrings.ts';
import { type NativeSystem, nativeCall, type ScriptName } from './native-script.ts';

const TEXT = `it's "Ёлка" $(rm) \`x\` \n`;

test.each<[NativeSystem, ScriptName]>([
  ['darwin', 'message-box'],
  ['darwin', 'trash'],
  ['win32', 'message-box'],
  ['win32', 'copy-files'],
])('on %s the script "%s" reads texts from its input alone', (os, name) => {
  const call = nativeCall(os, name, { text: TEXT });
  expect(call.args).toEqual(nativeCall(os, name, {}).args);
  expect(call.env ?? {}).toEqual({});
  expect(call.input).toMatch(/^[ -~]*$/);
  expect(JSON.parse(call.input ?? '')).toEqual({ text: TEXT });
});

test('the keychain gets a secret where no other program sees it', () => {
  const { args, input } = writeCall('Tarn', 'a "folder"\\', 'SECRET');
  expect(args).toEqual(['-i']);
  expect(input).toContain('"-a" "a \\"folder\\"\\\\" "-w" "SECRET"');
});

test('a secret that can’t be read is not taken for a missing one', async () => {
  using folder = disposableFolder();
  const keyring = new WindowsKeyring(folder.path);
  expect(await keyring.read()).toEqual({ state: 'missing' });
  mkdirSync(`${folder.path}/vault.key`);
  await expect(keyring.read()).rejects.toThrow('EISDIR');
});

test('kinds of files are written as Windows reads them', () => {
  const kinds = [
    { name: 'A|B', extensions: ['png', 'jpg'] },
    { name: 'All', extensions: ['*'] },
  ];
  expect(windowsFilter(kinds)).toBe('A/B|*.png;*.jpg|All|*.*');
});
