import { afterEach, expect, test, vi } from 'vitest';
import { collectAttachments, uploadBudget } from './attachments.ts';

const MiB = 1024 * 1024;
const warn = vi.spyOn(console, 'warn').mockReturnValue();
afterEach(() => warn.mockClear());

test('a batch takes files up to its limits and says why it leaves others out', () => {
  const fits = uploadBudget();
  const sizes = [0, 20 * MiB + 1, ...Array(5).fill(20 * MiB), 1];
  expect(sizes.map(size => fits({ name: size === 1 ? '' : 'a.png', size }))).toEqual([
    false,
    false,
    ...Array(5).fill(true),
    false,
  ]);
  expect(warn.mock.calls.flat()).toEqual([
    'tarn: «a.png» is not attached (the file is empty)',
    'tarn: «a.png» is not attached (20971521 bytes, over the 20971520-byte limit)',
    'tarn: «pasted file» is not attached (the files together are over the 104857600-byte limit)',
  ]);
});

const failing = async (name: string) => {
  if (name.startsWith('bad')) throw new Error(name);
  return [name];
};

test('a failing file is left out alone; when none is left its failure is the answer', async () => {
  const onFailure = vi.fn();
  const accepted = ['picked'];
  const files = ['a', 'bad', 'b'];
  expect(await collectAttachments(files, failing, { accepted, onFailure })).toEqual([
    'picked',
    'a',
    'b',
  ]);
  expect(onFailure).toHaveBeenCalledExactlyOnceWith(new Error('bad'));
  await expect(collectAttachments(['bad 1', 'bad 2'], failing, { onFailure })).rejects.toThrow(
    'bad 1',
  );
});

test.each([0, 1, 2])('work that must end after %i files attaches no more', async allowed => {
  const attach = vi.fn(failing);
  const assertActive = () => {
    if (attach.mock.calls.length >= allowed) throw new Error('application-closing');
  };
  const work = collectAttachments(['a', 'b'], attach, { assertActive, onFailure: vi.fn() });
  await expect(work).rejects.toThrow('application-closing');
  expect(attach).toHaveBeenCalledTimes(allowed);
});
