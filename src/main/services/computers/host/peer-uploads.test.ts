import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  PEER_UPLOAD_CHUNK_BYTES_MAX,
  PEER_UPLOAD_FILE_BYTES_MAX,
  PeerUploads,
  UploadRoom,
} from './peer-uploads.ts';

const MIB = 1024 * 1024;
const base64 = (text: string) => Buffer.from(text).toString('base64');

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('a file arrives whole, whatever was sent twice or out of order in between', async () => {
  const uploads = new PeerUploads(new UploadRoom());
  const id = uploads.begin('note.txt', 6);
  uploads.chunk(id, 0, base64('one'));
  const refused: readonly (readonly [offset: number, data: string])[] = [
    [0, base64('one')],
    [4, base64('wo')],
    [3, ''],
    [3, base64('twos')],
  ];
  for (const [offset, data] of refused) {
    expect(() => uploads.chunk(id, offset, data)).toThrow('upload-invalid');
  }
  await expect(uploads.finish(id, async () => 'early')).rejects.toThrow('upload-incomplete');
  uploads.chunk(id, 3, base64('two'));

  const registering = Promise.withResolvers<string>();
  const finished = uploads.finish(id, (name, bytes) => {
    expect([name, Buffer.from(bytes).toString()]).toEqual(['note.txt', 'onetwo']);
    return registering.promise;
  });
  await expect(uploads.finish(id, async () => 'twice')).rejects.toThrow('upload-incomplete');
  registering.resolve('att_1');
  expect(await finished).toBe('att_1');
  expect([...uploads.files]).toEqual(['att_1']);
});

test('the uploads of all channels share their room, and give it back however they end', async () => {
  const room = new UploadRoom();
  const [first, second] = [new PeerUploads(room), new PeerUploads(room)];
  first.begin('a', 40 * MIB);
  const failing = second.begin('b', 1);
  second.chunk(failing, 0, base64('b'));
  second.begin('c', 50 * MIB);
  expect(() => second.begin('d', 10 * MIB)).toThrow('upload-limit');

  await expect(second.finish(failing, () => Promise.reject(new Error('full')))).rejects.toThrow(
    'full',
  );
  second.close();
  first.begin('e', 50 * MIB);
  // Pieces don't prolong an upload.
  vi.advanceTimersByTime(5 * 60_000);
  for (const uploads of [first, new PeerUploads(room)]) uploads.begin('f', 50 * MIB);
});

test('one channel gets so many files, of such a size, and none after its end', async () => {
  const uploads = new PeerUploads(new UploadRoom());
  for (const size of [0, PEER_UPLOAD_FILE_BYTES_MAX + 1]) {
    expect(() => uploads.begin('a', size)).toThrow('upload-limit');
  }
  const large = uploads.begin('large', PEER_UPLOAD_FILE_BYTES_MAX);
  const tooMuch = Buffer.alloc(PEER_UPLOAD_CHUNK_BYTES_MAX + 1).toString('base64');
  expect(() => uploads.chunk(large, 0, tooMuch)).toThrow('upload-invalid');
  for (let index = 0; index < 30; index += 1) uploads.files.add(`att_${index}`);
  const last = uploads.begin('last', 1);
  expect(() => uploads.begin('one more', 1)).toThrow('upload-limit');

  uploads.chunk(last, 0, base64('a'));
  const registering = Promise.withResolvers<string>();
  const finished = uploads.finish(last, () => registering.promise);
  uploads.close();
  registering.resolve('att_late');
  await finished;
  expect(uploads.files.size).toBe(0);
  expect(() => uploads.begin('a', 1)).toThrow('upload-invalid');
});
