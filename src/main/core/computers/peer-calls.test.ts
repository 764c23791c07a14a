import { existsSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { testPlatform } from '../../../../test/support/test-platform.ts';
import { PEER_FILE_BYTES_MAX } from '../../../domain/computers/limits.ts';
import { isRecord } from '../../../shared/unknown-values.ts';
import { fallbackConsent } from '../../consents/fallback-consent.ts';
import { createPeerCalls } from './peer-calls.ts';

/** A computer that drives this one; it answers each request with the next value. */
function driven(...answers: readonly unknown[]) {
  const saves = temporaryFolder();
  const calls = createPeerCalls(saves);
  const platform = calls.platform(testPlatform({ caller: () => '7' }).platform);
  const request = vi.fn(
    async (_method: string, _params: unknown) => answers[request.mock.calls.length - 1],
  );
  const caller = { deviceId: 'phone', name: 'Phone', strictLimits: false, request };
  const run = <Result>(operation: () => Promise<Result>, isRestricted = false) =>
    calls.run({ ...caller, isRestricted }, operation);
  return { platform, request, run, saves };
}

test('two calls at once each know who made them', async () => {
  const { platform, run } = driven();
  const names = await Promise.all([
    run(async () => {
      await new Promise(setImmediate);
      return platform.caller?.();
    }),
    platform.caller?.(),
  ]);
  expect(names).toEqual(['peer:phone', '7']);
});

test.each([
  [{ response: 1 }, 1],
  [{ response: 3 }, 2],
  [{ response: -1 }, 2],
  ['yes', 2],
])('of three buttons the answer %j presses number %i', async (answer, pressed) => {
  const { platform, run } = driven(answer);
  const box = { kind: 'question', title: 'Export', message: 'Go on?', buttons: ['a', 'b', 'c'] };
  expect(await run(() => platform.messageBox({ ...box, kind: 'question' }))).toBe(pressed);
});

test.each([
  ['another computer may agree there', false, 1],
  ['the owner is asked here when a browser drives', true, 0],
])('whether an agent may do more: %s', async (_, isBrowser, pressed) => {
  const { platform, run } = driven({ response: 1 });
  const consent = fallbackConsent('en', 'No virtual machine');
  expect(await run(() => platform.messageBox(consent), isBrowser)).toBe(pressed);
});

test('a saved file goes to whoever called, and nothing of it stays', async () => {
  const { platform, request, run, saves } = driven();
  const save = (defaultPath: string, size: number) =>
    run(async () => {
      const target = (await platform.saveDialog({ defaultPath })) ?? '';
      writeFileSync(target, Buffer.alloc(size));
      await platform.saved?.(target);
      return basename(target);
    });
  expect(await save('reports/out.csv', PEER_FILE_BYTES_MAX)).toBe('out.csv');
  expect(await save('../..', 1)).toBe('download');
  const names = request.mock.calls.map(([, file]) => isRecord(file) && file.name);
  expect(names).toEqual(['out.csv', 'download']);
  await expect(save('large', PEER_FILE_BYTES_MAX + 1)).rejects.toThrow('remote-save-too-large');
  expect(request).toHaveBeenCalledTimes(2);
  expect(existsSync(dirname(saves))).toBe(true);
  expect(readdirSync(saves)).toEqual([]);
});

test('what somebody else has laid among the temporary files gets no saved file', async () => {
  const [temporary, theirs] = [temporaryFolder(), temporaryFolder()];
  symlinkSync(theirs, join(temporary, 'tarn-peer-saves'));
  vi.stubEnv('TMPDIR', temporary);
  onTestFinished(() => void vi.unstubAllEnvs());
  const calls = createPeerCalls();
  const { saveDialog } = calls.platform(testPlatform().platform);
  const phone = { deviceId: 'phone', name: 'Phone', strictLimits: false, isRestricted: false };
  const target = await calls.run({ ...phone, request: async () => null }, () =>
    saveDialog({ defaultPath: 'notes.md' }),
  );
  expect(existsSync(dirname(target ?? ''))).toBe(true);
  expect(readdirSync(theirs)).toEqual([]);
});
