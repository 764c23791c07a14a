import { expect, test } from 'vitest';
import type { CallRecord } from '../src/domain/calls/call-record.ts';
import type { TranscriptionSnapshot } from '../src/domain/calls/transcription-state.ts';
import type { StreamEvent } from '../src/domain/ports/port-events.ts';
import type { App } from './support/application/app.ts';
import { createAppProfile } from './support/application/app-profile.ts';
import { SoundServer } from './support/sound/sound-server.ts';

test('a call is recorded by itself, and transcribed although the application was killed', async () => {
  const sound = await SoundServer.start();
  const asked = Promise.withResolvers<void>();
  let kill = async () => {};
  await using profile = await createAppProfile({
    onRequest({ path }) {
      // Before there is an answer.
      if (path === '/v1/audio/transcriptions') asked.resolve(kill());
    },
  });
  const app = await profile.start();
  await app.call('transcription.setEngine', 'server');
  await app.call('transcription.completeSetup');

  sound.speak({ hertz: 500, seconds: 300 });
  sound.play({ hertz: 1000, seconds: 300 }, 'zoom');
  sound.listen('zoom');
  await expect.poll(() => stateOf(app)).toMatchObject({ recording: { appId: 'zoom', auto: true } });
  const id = (await stateOf(app)).recording?.callId ?? '';
  await expect.poll(() => app.events.some(hearsBothSides)).toBe(true);
  kill = async () => {
    kill = async () => {};
    await app.kill();
  };
  await app.call('transcription.stopRecording', false);
  await asked.promise;

  const next = await profile.start();
  await expect.poll(() => callOf(next, id)).toMatchObject({ status: 'ready', appName: 'Zoom' });
  const { segments, speakers } = await callOf(next, id);
  expect(speakers.map(speaker => speaker.id)).toEqual(['me', 's1']);
  expect(new Set(segments.map(({ speaker }) => speaker)).size).toBe(2);
});

async function stateOf(app: App): Promise<TranscriptionSnapshot> {
  return (await app.call('transcription.state')) as TranscriptionSnapshot;
}

async function callOf(app: App, id: string): Promise<CallRecord> {
  return (await app.call('transcription.call', id)) as CallRecord;
}

function hearsBothSides(told: unknown): boolean {
  const heard = told as StreamEvent;
  if (heard.port !== 'transcription' || heard.event.type !== 'level') return false;
  return heard.event.me > 0 && heard.event.them > 0;
}
