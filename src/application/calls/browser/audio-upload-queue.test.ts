import { expect, test, vi } from 'vitest';
import type { AudioChannel } from '../../../domain/calls/recording.ts';
import { AudioUploadQueue } from './audio-upload-queue.ts';

const pcm = (...bytes: number[]) => Uint8Array.from(bytes);

test('both channels go out side by side, whole and in their order', async () => {
  const sent: Record<AudioChannel, number[][]> = { me: [], them: [] };
  const queue = new AudioUploadQueue(() => {}, { batchBytes: 5, backlogBytes: 100 });
  queue.push('me', pcm(1, 2));
  queue.push('me', pcm(3, 4));
  queue.push('me', pcm(5, 6));
  queue.push('them', pcm(1, 2, 3, 4, 5, 6, 7, 8));
  queue.connect(async (channel, bytes) => void sent[channel].push([...bytes]));
  queue.push('them', pcm(9, 10));
  await queue.flush();
  expect(sent).toEqual({
    me: [
      [1, 2, 3, 4],
      [5, 6],
    ],
    them: [
      [1, 2, 3, 4],
      [5, 6, 7, 8],
      [9, 10],
    ],
  });
  expect(queue.backlog).toBe(0);
});

test('a connection that is too slow, or gone, ends the upload once', async () => {
  const onFail = vi.fn();
  const slow = new AudioUploadQueue(onFail, { batchBytes: 4, backlogBytes: 5 });
  slow.push('me', pcm(1, 2, 3, 4));
  slow.push('them', pcm(1, 2, 3, 4));
  slow.push('them', pcm(1, 2, 3, 4));
  expect(onFail.mock.calls).toEqual([[new Error('connection-too-slow')]]);

  const refused = new AudioUploadQueue(onFail);
  refused.connect(async () => {
    throw new Error('not-recording');
  });
  refused.push('me', pcm(1, 2));
  await refused.flush();
  expect(onFail).toHaveBeenLastCalledWith(new Error('not-recording'));
  expect(refused.backlog).toBe(0);
});
