import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { chat } from '../../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../../domain/tasks/task-settings.ts';
import type { AgentSkills } from '../agent-options.ts';
import { GuestDriver } from './fixtures/guest-driver.ts';
import { type AgentChanges, preparedAgent } from './fixtures/prepared-agent.ts';

const OWN = { path: 'own/SKILL.md', data: Buffer.from('own') };
const REPLACED = { path: 'tarn-ui-check/SKILL.md', data: Buffer.from('own') };

test('a chat gets its folder and skills once in an environment, whoever asks first', async () => {
  let asked = 0;
  const { prompt, env, workRoot } = agentWith({
    skills: skills(async () => {
      asked += 1;
      return [OWN];
    }),
  });
  expect(await prompt.directoryOf(env, 'chat', false)).toBe(join(workRoot, 'chat'));
  expect(readdirSync(workRoot)).toEqual([]);
  const directories = [1, 2, 3].map(() => prompt.directoryOf(env, 'chat'));
  expect(new Set(await Promise.all(directories))).toEqual(new Set([join(workRoot, 'chat')]));
  await prompt.directoryOf(env, 'chat');
  expect(asked).toBe(1);
  expect(skillsIn(join(workRoot, 'chat'))).toEqual(['own', 'tarn-ui-check']);
});

test.each<[string, AgentChanges, readonly string[]]>([
  ['ours', { skills: skills(async () => []) }, ['tarn-ui-check']],
  ['no skill whose tools are missing', { hasBrowser: false, skills: skills(async () => []) }, []],
  ['no skills before there are any', {}, []],
])('what an agent left in their place gives way to %s', async (_, changes, expected) => {
  const { prompt, env, workRoot } = agentWith(changes);
  const outside = temporaryFolder();
  writeFileSync(join(outside, 'precious'), '');
  mkdirSync(join(workRoot, 'chat/.agents'), { recursive: true });
  symlinkSync(outside, join(workRoot, 'chat/.agents/skills'));
  await prompt.directoryOf(env, 'chat');
  expect(skillsIn(join(workRoot, 'chat'))).toEqual(expected);
  expect(readdirSync(outside)).toEqual(['precious']);
});

test('a skill of the user’s takes the place of ours', async () => {
  const { prompt, env, workRoot } = agentWith({ skills: skills(async () => [REPLACED]) });
  const directory = await prompt.directoryOf(env, 'chat');
  expect(directory).toBe(join(workRoot, 'chat'));
  expect(readFileSync(join(directory, '.agents/skills', REPLACED.path), 'utf8')).toBe('own');
});

test('only a task that asks for certain skills fails without them', async () => {
  const { prompt, env, context, log } = agentWith({
    skills: skills(async () => {
      throw new Error('skill-selection-unavailable');
    }),
  });
  await prompt.directoryOf(env, 'chat');
  expect(log).toEqual(['skills for chat: skill-selection-unavailable']);
  const tools = { ...DEFAULT_TASK_SETTINGS.tools, skills: ['own'] };
  context.options.store.putChat(
    chat('picky', { settings: { ...DEFAULT_TASK_SETTINGS, tools } }),
    null,
  );
  await expect(prompt.directoryOf(env, 'picky')).rejects.toThrow('skill-selection-unavailable');
  expect(env.dirs.has('picky')).toBe(false);
});

test('in a sandbox of its own, a chat gets the same; a link there costs the user nothing', async () => {
  const guest = temporaryFolder();
  const { prompt, env } = agentWith({
    driver: () => new GuestDriver(guest),
    skills: skills(async () => [OWN]),
  });
  const theirs = join(guest, 'project/skills/precious');
  for (const folder of [dirname(theirs), join(guest, 'work/chat')]) {
    mkdirSync(folder, { recursive: true });
  }
  writeFileSync(theirs, '');
  symlinkSync(join(guest, 'project'), join(guest, 'work/chat/.agents'));
  expect(await prompt.directoryOf(env, 'chat')).toBe('/work/chat');
  expect(skillsIn(join(guest, 'work/chat'))).toEqual(['own', 'tarn-ui-check']);
  expect(readdirSync(dirname(theirs))).toEqual(['precious']);

  await prompt.directoryOf(env, 'fork');
  await prompt.copyForkFolder(env, 'chat', 'fork', '/work/fork');
  expect(readdirSync(join(guest, 'work/fork'))).toEqual(['.agents']);
  writeFileSync(join(guest, 'work/file'), '');
  await expect(prompt.directoryOf(env, 'file')).rejects.toThrow(/^work folder \/work\/file: .+/);
});

function agentWith(changes: AgentChanges) {
  return preparedAgent(temporaryFolder(), openedStore().store, changes);
}

function skills(files: AgentSkills['files']): AgentSkills {
  return { revision: () => 0, files };
}

function skillsIn(folder: string): readonly string[] {
  return readdirSync(folder).includes('.agents') &&
    readdirSync(join(folder, '.agents')).includes('skills')
    ? readdirSync(join(folder, '.agents/skills')).toSorted()
    : [];
}
