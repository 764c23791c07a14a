import { link, mkdir, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { MemoryService } from './memory-service.ts';

test('a topic keeps its spelling, is listed for agents, and goes when it is emptied', async () => {
  const memory = new MemoryService(temporaryFolder());
  const folder = await memory.prepare(null);
  await writeFile(join(folder, 'notes.MD'), '# Old');
  await memory.write('Notes.md', '# Кофе\nБез молока', null);
  expect(await readdir(folder)).toEqual(['_index.md', 'notes.MD']);
  expect(await memory.read('NOTES.md', null)).toBe('# Кофе\nБез молока');
  expect(await memory.index(null)).toContain('- notes.MD — Кофе');
  await memory.write('notes.md', ' \n', null);
  expect(await memory.files(null)).toEqual([]);
  expect(await readFile(join(folder, '_index.md'), 'utf8')).toContain('No entries yet.');
});

test('a ninth topic is refused, but not a change of one of the eight', async () => {
  const memory = new MemoryService(temporaryFolder());
  for (let at = 1; at <= 8; at++) await memory.write(`topic ${at}.md`, 'x', null);
  await expect(memory.write('ninth.md', 'x', null)).rejects.toThrow('memory-files-limit-reached');
  await memory.write('Topic 8.md', 'changed', null);
  expect(await memory.read('topic 8.md', null)).toBe('changed');
});

test('a project has one memory, whichever way leads to it', async () => {
  const home = temporaryFolder();
  await mkdir(join(home, 'project'));
  await symlink(join(home, 'project'), join(home, 'link'));
  const memory = new MemoryService(join(home, 'profile'));
  expect(memory.directory(join(home, 'link'))).toBe(memory.directory(`${join(home, 'project')}/`));
});

test('nothing outside is read, and no text that was read in part can be saved back', async () => {
  const home = temporaryFolder();
  const memory = new MemoryService(home);
  const folder = await memory.prepare(null);
  await writeFile(join(home, 'secret'), 'secret');
  await symlink(join(home, 'secret'), join(folder, 'soft.md'));
  await link(join(home, 'secret'), join(folder, 'hard.md'));
  expect(await memory.files(null)).toEqual([]);
  expect(await memory.read('soft.md', null)).toBeNull();
  expect(await memory.read('hard.md', null)).toBeNull();
  expect(await memory.index(null)).not.toContain('secret');

  await writeFile(join(home, 'AGENTS.md'), 'x'.repeat(40_000));
  expect(await memory.readInstructions()).toBeNull();
  expect(await memory.instructions()).toHaveLength(32_000);
  await memory.saveInstructions('');
  expect(await memory.readInstructions()).toBe('');

  await rm(folder, { recursive: true });
  await symlink(home, folder);
  await expect(memory.files(null)).rejects.toThrow('memory-folder-unsafe');
});
