import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { builtInAnswer } from '../../../../stand-ins/router/built-in-agent.ts';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { testVault } from '../../../../test/support/sign-in-device.ts';
import {
  HEARD_RUSSIAN,
  installSmallModels,
  manifestOf,
  smallModels,
} from '../../../../test/support/speech/model-set.ts';
import { voices } from '../../../../test/support/speech/voices.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { testPlatform } from '../../../../test/support/test-platform.ts';
import type { CallSummary } from '../../../domain/calls/call-summary.ts';
import { TRANSCRIPTION_CHUNK_MAX } from '../../../domain/calls/calls.ts';
import { forkWorker } from '../../../shell/system/worker-process.ts';
import type { ModelsManifest } from '../../services/calls/speech/models/models-manifest.ts';
import type { Core } from '../core.ts';
import { createCore } from '../create-core.ts';
import type { ShellPlatform } from '../shell-platform.ts';

const known = vi.hoisted((): { models: ModelsManifest | null } => ({ models: null }));
vi.mock(import('../../services/calls/speech/models/speech-models.ts'), async original => ({
  ...(await original()),
  get SPEECH_MODELS() {
    return known.models;
  },
}));

const SECONDS = 9;

test('the router transcribes a file in one request, and says why it can not', async () => {
  const requests: string[] = [];
  await using router = await startStandInRouter({
    script: () => [{ say: 'Title: «A good morning.»' }],
    onRequest: ({ path }) => requests.push(path),
  });
  const { core } = await start({ openExternal: async url => void (await router.authorize(url)) });
  await core.dispatch('auth.signIn', [router.url]);
  await core.dispatch('transcription.setEngine', ['server']);
  const path = '/v1/audio/transcriptions';
  router.cause({ path, status: 402 });
  const { id } = await importFile(core);
  await expect
    .poll(() => callOf(core, id))
    .toMatchObject({ status: 'failed', error: 'server-balance' });

  requests.length = 0;
  await core.dispatch('transcription.retry', [id]);
  await expect
    .poll(() => callOf(core, id))
    .toMatchObject({
      status: 'ready',
      error: null,
      engine: 'server',
      title: 'A good morning',
      language: 'en',
      durationSec: SECONDS,
      speakerCount: 2,
      speakers: [{ id: 'me' }, { id: 's1' }, { id: 's2' }],
    });
  expect(requests.filter(request => request === path)).toHaveLength(1);
});

test('this computer transcribes with models of its own, as soon as it has them', async () => {
  known.models = manifestOf(smallModels());
  const { core, folder } = await start();
  const { id } = await importFile(core);
  const state = await core.dispatch('transcription.state', []);
  expect(state).toMatchObject({ models: { status: 'missing' }, calls: [{ status: 'queued' }] });
  await core.shutdown();

  installSmallModels(join(folder, 'transcription-models/v1'));
  const next = await start({ path: () => folder });
  await expect
    .poll(() => callOf(next.core, id))
    .toMatchObject({
      status: 'ready',
      engine: 'local',
      title: 'Team sync',
      language: 'ru',
      speakerCount: 1,
      segments: [{ speaker: 's1', text: HEARD_RUSSIAN }],
    });
  const { rtf } = Object(await next.core.dispatch('transcription.measureHardware', []));
  expect(rtf).toBeGreaterThan(0);
});

test('a call survives the death of the process that works on it, but not another one', async () => {
  known.models = manifestOf(smallModels());
  let deaths = 2;
  const { core, folder } = await start({
    forkWorker(...call) {
      const worker = forkWorker(...call);
      const isDoomed = deaths > 0;
      deaths -= 1;
      return {
        ...worker,
        send(job) {
          worker.send(job);
          if (isDoomed) worker.kill();
        },
      };
    },
  });
  installSmallModels(join(folder, 'transcription-models/v1'));
  const { id } = await importFile(core);
  await expect
    .poll(() => callOf(core, id))
    .toMatchObject({ status: 'failed', error: 'worker-crashed' });
  deaths = 1;
  await core.dispatch('transcription.retry', [id]);
  await expect.poll(() => callOf(core, id)).toMatchObject({ status: 'ready', error: null });
});

test('a transcribed call has a summary and chapters, is found by its words and becomes a file', async () => {
  await using router = await startStandInRouter();
  const target = join(temporaryFolder(), 'kept.vtt');
  const { core } = await start({
    openExternal: async url => void (await router.authorize(url)),
    saveDialog: async () => target,
  });
  await core.dispatch('auth.signIn', [router.url]);
  await core.dispatch('transcription.setEngine', ['server']);
  const { id } = await importFile(core, 300);
  await expect
    .poll(() => callOf(core, id))
    .toMatchObject({
      digest: {
        status: 'ready',
        digest: {
          kind: 'general',
          questions: [{ segmentId: 'seg-1', quote: 'Good morning, can you hear me?' }, {}],
        },
      },
      chapters: { chapters: { length: 5 } },
    });
  expect(
    await core.dispatch('transcription.search', ['HEAR morn', { archived: false }]),
  ).toMatchObject([{ callId: id, hits: { length: 3 } }]);
  expect(await core.dispatch('transcription.exportCall', [id, 'vtt'])).toBe('kept.vtt');
  expect(readFileSync(target, 'utf8')).toMatch(
    /^WEBVTT\n\n00:00:00\.000 --> .*\n<v Собеседник 1>Good morning,/,
  );
});

test('a summary that the end of the application cut off is written after the next start', async () => {
  const asked = Promise.withResolvers<void>();
  let isSlow = true;
  await using router = await startStandInRouter({
    script(request) {
      const isFacts = request.messages.some(({ text }) => text.includes('"facts"'));
      if (!isFacts || !isSlow) return builtInAnswer(request);
      asked.resolve();
      return [{ pause: 600_000 }];
    },
  });
  const openExternal = async (url: string) => void (await router.authorize(url));
  const secrets = { ...testVault(), plaintext: async () => false };
  const { core, folder } = await start({ openExternal, secrets });
  await core.dispatch('auth.signIn', [router.url]);
  await core.dispatch('transcription.setEngine', ['server']);
  const { id } = await importFile(core, 60);
  await asked.promise;
  await core.shutdown();

  isSlow = false;
  const next = await start({ path: () => folder, openExternal, secrets });
  await expect
    .poll(() => callOf(next.core, id))
    .toMatchObject({ status: 'ready', digest: { status: 'ready', modelId: expect.any(String) } });
});

async function start(changes: Partial<ShellPlatform> = {}) {
  const secrets = { ...testVault(), plaintext: async () => false };
  const { platform, folder } = testPlatform({ secrets, ...changes });
  const core = await createCore(platform);
  onTestFinished(() => core.shutdown());
  return { core, folder };
}

/** Somebody speaks from the second to the sixth second. */
async function importFile(core: Core, durationSec = SECONDS): Promise<CallSummary> {
  const file = { name: 'Team_sync.mp3', type: 'audio/mpeg', size: 5000, durationSec };
  const id = await core.dispatch('transcription.importStart', [file]);
  const sound = Int16Array.from(voices(durationSec, [{ from: 2, to: 6 }]), level => level * 32_767);
  const bytes = new Uint8Array(sound.buffer);
  for (let from = 0; from < bytes.length; from += TRANSCRIPTION_CHUNK_MAX) {
    const chunk = bytes.subarray(from, from + TRANSCRIPTION_CHUNK_MAX);
    await core.dispatch('transcription.importAppend', [id, chunk]);
  }
  return (await core.dispatch('transcription.importFinish', [id])) as CallSummary;
}

function callOf(core: Core, id: string): Promise<unknown> {
  return core.dispatch('transcription.call', [id]);
}
