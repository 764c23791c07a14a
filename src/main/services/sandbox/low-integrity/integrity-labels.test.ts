import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { DEFAULT_SANDBOX_LIMITS } from '../sandbox-driver.ts';
import {
  grant,
  MACHINE,
  madeUpWindows,
  NETWORK,
  OWN_FOLDERS,
  PROFILE,
  SANDBOX,
} from './fixtures/made-up-windows.ts';

const prepare = (windows: ReturnType<typeof madeUpWindows>) => {
  const driver = windows.driver();
  return driver.prepare(DEFAULT_SANDBOX_LIMITS, () => {}).then(() => driver);
};

test('whichever call fails, no folder has a label that is not on record, and the next run takes it off', async () => {
  let failures = 0;
  for (let failing = 1; failures === failing - 1; failing += 1) {
    const windows = madeUpWindows(temporaryFolder());
    const { labelled, record, trouble, calls } = windows;
    const unknown = () => [...labelled].filter(folder => !record().paths.includes(folder));
    trouble.fails = () => {
      // The application could end at this moment, too.
      expect(unknown()).toEqual([]);
      if (calls.length !== failing) return false;
      failures += 1;
      return true;
    };
    const driver = windows.driver();
    for (const step of [
      () => driver.prepare(DEFAULT_SANDBOX_LIMITS, () => {}),
      () => driver.start([grant('D:\\a'), grant('D:\\b')], NETWORK),
      () => driver.start([grant('D:\\b', 'ro'), grant('D:\\c')], NETWORK),
      () => driver.stop(),
    ]) {
      await step().catch(() => {});
      expect(unknown()).toEqual([]);
    }
    // The one after it finds what the last call has left.
    await prepare(windows);
    expect([...labelled]).toEqual(OWN_FOLDERS);
    expect(record()).toEqual({ paths: OWN_FOLDERS, sealed: [PROFILE, MACHINE] });
  }
  // Two seals, the three own folders, a and b, a and b given back, c, and c given back.
  expect(failures).toBe(11);
});

test('only what has changed since the last start costs a call', async () => {
  const windows = madeUpWindows(temporaryFolder());
  const { calls } = windows;
  const driver = await prepare(windows);
  expect(calls.splice(0)).toEqual([
    `seal ${PROFILE}`,
    `seal ${MACHINE}`,
    ...OWN_FOLDERS.map(folder => `label ${folder}`),
  ]);
  await driver.start([grant('D:\\a'), grant('D:\\b', 'ro'), grant('D:\\missing')], NETWORK);
  expect(calls.splice(0)).toEqual(['label D:\\a']);
  await driver.start([grant('d:/A/')], NETWORK);
  expect(calls).toEqual([]);
  await driver.start([grant('D:\\a', 'ro')], NETWORK);
  expect(calls.splice(0)).toEqual(['unlabel d:\\A']);
  await driver.recreate();
  expect(calls).toEqual(OWN_FOLDERS.slice(1).map(folder => `label ${folder}`));
});

test('a label that can not be taken off is kept in mind, also while its drive is away', async () => {
  const windows = madeUpWindows(temporaryFolder());
  const { trouble, record, lines, files, labelled } = windows;
  const driver = await prepare(windows);
  await driver.start([grant('D:\\a'), grant('D:\\b')], NETWORK);
  trouble.fails = call => call === 'unlabel D:\\a';
  await driver.stop();
  expect(lines.at(-1)).toContain('unlabel of D:\\a failed, will retry: tarn-sandbox-run: failed');
  expect(record().paths).toEqual([...OWN_FOLDERS, 'D:\\a']);

  trouble.fails = () => false;
  await files.move('D:', 'E:');
  await prepare(windows);
  expect(record().paths).toEqual([...OWN_FOLDERS, 'D:\\a']);
  await files.move('E:', 'D:');
  await prepare(windows);
  expect([...labelled]).toEqual(OWN_FOLDERS);
});

test('a folder of somebody else is refused with what the user can do', async () => {
  const windows = madeUpWindows(temporaryFolder());
  const driver = await prepare(windows);
  windows.trouble.fails = call => call.startsWith('label');
  await expect(driver.start([grant('D:\\a')], NETWORK)).rejects.toThrow(
    /^cannot label D:\\a: .* error 5 \(only the owner of a folder can change/,
  );
});

test.each([
  ['no JSON', '{"paths":['],
  ['no object', '["D:\\\\a"]'],
  ['no list', '{}'],
  ['a relative path', '{"paths":["a"]}'],
  ['a label being written on a folder that is not listed', '{"paths":[],"pending":["D:\\\\a"]}'],
])('a record with %s stops everything before a label changes', async (_, text) => {
  const windows = madeUpWindows(temporaryFolder());
  windows.write(`${SANDBOX}\\labels.json`, text);
  await expect(prepare(windows)).rejects.toThrow('process-sandbox-labels-unreadable');
  expect(windows.calls).toEqual([]);
});
