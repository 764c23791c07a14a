import { readdirSync, readFileSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import { testPlatform } from '../../../../test/support/test-platform.ts';
import type { CallSummary } from '../../../domain/calls/call-summary.ts';
import type { TranscriptionSnapshot } from '../../../domain/calls/transcription-state.ts';
import type { StreamEvent } from '../../../domain/ports/port-events.ts';
import { createCore } from '../create-core.ts';

const SECOND = 16_000 * 2;
const FILE = { name: 'Team_sync.mp3', type: 'audio/mpeg', size: 5000, durationSec: 2 };

test('a file that a window hands over in chunks is a call, also after the next start', async () => {
  const events: StreamEvent[] = [];
  const { platform, folder } = testPlatform({ emit: event => events.push(event) });
  const core = await createCore(platform);
  const id = await core.dispatch('transcription.importStart', [FILE]);
  const sound = Uint8Array.from({ length: 2 * SECOND }, (_, index) => index);
  await core.dispatch('transcription.importAppend', [id, sound.subarray(0, SECOND)]);
  await core.dispatch('transcription.importAppend', [id, sound.subarray(SECOND)]);
  const call = (await core.dispatch('transcription.importFinish', [id])) as CallSummary;
  expect(call).toMatchObject({ title: 'Team sync', status: 'queued', durationSec: 2 });
  expect(events).toContainEqual({ port: 'transcription', event: { type: 'call', call } });

  const calls = join(folder, 'transcription/calls', call.id);
  expect(statSync(calls).mode & 0o777).toBe(0o700);
  expect(statSync(join(calls, 'audio.wav')).mode & 0o777).toBe(0o600);
  const frames = readFileSync(join(calls, 'audio.wav')).subarray(44);
  expect(frames).toHaveLength(2 * sound.length);
  // The user is silent, and the others say all that is in the file.
  const [first = []] = [[...frames.subarray(0, 8)]];
  expect(first).toEqual([0, 0, 0, 1, 0, 0, 2, 3]);
  expect(readdirSync(join(folder, 'transcription/imports'))).toEqual([]);
  await core.shutdown();

  const next = await createCore(platform);
  const state = (await next.dispatch('transcription.state', [])) as TranscriptionSnapshot;
  expect(state.calls).toEqual([call]);
  await next.dispatch('transcription.rename', [call.id, '  Weekly   plans ']);
  expect(await next.dispatch('transcription.call', [call.id])).toMatchObject({
    title: 'Weekly plans',
    titleEdited: true,
  });
  const url = String(await next.dispatch('transcription.audioUrl', [call.id]));
  const play = async () => {
    const { status, body } = await next.previewProtocolHandler(new Request(url));
    // Else the recording stays open.
    await body?.cancel();
    return status;
  };
  expect(await play()).toBe(200);
  const saved = join(folder, 'Weekly plans.wav');
  platform.saveDialog = async ({ defaultPath = '' }) => join(folder, basename(defaultPath));
  expect(await next.dispatch('transcription.saveAudio', [call.id, 'Weekly/plans'])).toBe(
    basename(saved),
  );
  expect(readFileSync(saved)).toEqual(readFileSync(join(calls, 'audio.wav')));
  await next.dispatch('transcription.remove', [call.id]);
  expect(await play()).toBe(403);
  expect(readdirSync(join(folder, 'transcription/calls'))).toEqual([]);
  await next.shutdown();
});

test('whoever has no calls gets no folder for them', async () => {
  const { platform, folder } = testPlatform();
  const core = await createCore(platform);
  core.onLoaded();
  await core.shutdown();
  expect(readdirSync(folder)).not.toContain('transcription');
});
