import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { DEFAULT_AGENT, PLAN_AGENT } from '../src/domain/agent/agents.ts';
import type { CallRecord } from '../src/domain/calls/call-record.ts';
import type { TranscriptionSnapshot } from '../src/domain/calls/transcription-state.ts';
import type { ChatRecord } from '../src/domain/chats/chat-records.ts';
import type { StreamEvent } from '../src/domain/ports/port-events.ts';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../src/domain/tasks/task-settings.ts';
import { activeProfileDir } from '../src/main/services/account/profiles.ts';
import type { App } from './support/application/app.ts';
import { createAppProfile } from './support/application/app-profile.ts';
import { workingApp } from './support/application/working-app.ts';
import { callRecord, transcript } from './support/records/calls.ts';
import { SoundServer } from './support/sound/sound-server.ts';

/** Of both sides. */
const BYTES_A_SECOND = 2 * 2 * 16_000;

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
  const recording = join(activeProfileDir(profile.dataDir), 'transcription/calls', id, 'audio.wav');
  const recorded = () => statSync(recording, { throwIfNoEntry: false })?.size ?? 0;
  // Of less than a second nothing is kept, and one side may have been heard long before the other.
  const before = recorded();
  await expect.poll(recorded).toBeGreaterThan(before + 2 * BYTES_A_SECOND);
  kill = async () => {
    kill = async () => {};
    await app.kill();
  };
  // The end may come before the answer.
  app.call('transcription.stopRecording', false).catch(() => {});
  await asked.promise;

  const next = await profile.start();
  await expect.poll(() => callOf(next, id)).toMatchObject({ status: 'ready', appName: 'Zoom' });
  const { segments } = await callOf(next, id);
  // The longer it was recorded, the more people are heard on the other side.
  const heard = segments.map(({ speaker }) => speaker);
  expect(heard).toEqual(expect.arrayContaining(['me', 's1']));
});

test('an agent answers from what was said in a call, unless it may only read files', async () => {
  const heard: string[] = [];
  const prompts: string[] = [];
  const asked: string[] = [];
  const profile = await workingApp(({ tools, messages }) => {
    if (tools.length === 0) return [{ say: 'Title' }];
    const last = messages.at(-1);
    if (last?.role === 'tool') {
      heard.push(last.text);
      return [{ say: 'Done' }];
    }
    asked.push(last?.text ?? '');
    prompts.push(messages.find(({ role }) => role === 'system')?.text ?? '');
    return [{ call: 'host_calls_search', with: { query: 'договор' } }];
  });
  // The first sign-in decides which folder is the profile's.
  await (await profile.start()).stop();
  const call = callRecord({
    status: 'ready',
    title: 'Смета',
    segments: transcript('me: Итак', 's1: Мы обо всём договорились'),
  });
  const folder = join(activeProfileDir(profile.dataDir), 'transcription/calls', call.id);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'call.json'), JSON.stringify(call));

  const app = await profile.start();
  for (const agent of [DEFAULT_AGENT, PLAN_AGENT]) {
    const settings: TaskSettings = { ...DEFAULT_TASK_SETTINGS, isolation: 'process', agent };
    const { id } = (await app.call('agent.createChat', settings)) as ChatRecord;
    await app.call('agent.send', id, 'What did we agree on?', []);
    const statusOf = async () => {
      const chats = (await app.call('agent.listChats')) as readonly ChatRecord[];
      return chats.find(chat => chat.id === id)?.status;
    };
    await expect.poll(statusOf).toBe('done');
  }
  expect(heard[0]).toContain(`[${call.id}] «Смета»`);
  expect(heard[0]).toContain('Мы обо всём **договор**ились');
  expect(heard[1]).not.toContain('Смета');
  expect(prompts.map(prompt => prompt.includes('host_calls_search'))).toEqual([true, false]);

  await app.call('transcription.completeSetup');
  await app.click('Transcription');
  await app.click(/^Смета/);
  await app.click('Discuss with the agent');
  await app.see('Смета.md');
  await app.press('Enter');
  await expect.poll(() => asked[2]).toContain('Смета.md');
  const [attached = ''] = /\/\S+Смета\.md/.exec(asked[2] ?? '') ?? [];
  expect(readFileSync(attached, 'utf8')).toContain('Мы обо всём договорились');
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
