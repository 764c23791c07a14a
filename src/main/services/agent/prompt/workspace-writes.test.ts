/** Agents write into the same folders at the same moment, and may have left anything in them. */
import {
  existsSync,
  mkdirSync,
  mkdtempDisposableSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { whileSwapped } from '../../../../../test/support/swapped-folder.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { Workspace } from './workspace-staging.ts';
import { replaceDirInside, writeInside } from './workspace-writes.ts';

const DURATION_MS = 500;
const PARTS = ['.agents', 'skills'];
const DATA = Buffer.from('new');
const FILES = [
  { path: 'check/SKILL.md', data: DATA },
  { path: '../../stray', data: DATA },
];

test.each<[string, (chat: string, outside: string) => void]>([
  ['nothing', () => {}],
  ['older skills', chat => write(join(chat, '.agents/skills/old/SKILL.md'))],
  ['a link for the skills', (chat, outside) => link(outside, join(chat, '.agents/skills'))],
  ['a link for their folder', (chat, outside) => link(dirname(outside), join(chat, '.agents'))],
  ['a file for their folder', chat => write(join(chat, '.agents'))],
])('exactly the given skills take the place of %s, or none', async (_, leave) => {
  const { workspace, chat, outside } = workFolders();
  const place = (files: typeof FILES) => replaceDirInside(workspace, chat, PARTS, files);
  leave(chat, outside);
  await place(FILES);
  expect(filesIn(workspace.root)).toEqual(['chat/.agents/skills/check/SKILL.md']);
  await place([]);
  expect(filesIn(workspace.root)).toEqual([]);

  const other = workFolders();
  leave(other.chat, other.outside);
  await replaceDirInside(other.workspace, other.chat, PARTS, []);
  expect(filesIn(other.workspace.root)).toEqual([]);
  for (const folder of [outside, other.outside]) expect(filesIn(folder)).toEqual(['precious']);
  expect(readdirSync(workspace.staging)).toEqual([]);
});

test('a link out of the work folder gets neither files nor folders', async () => {
  const { workspace, chat, outside } = workFolders();
  link(outside, join(chat, 'attachments'));
  const target = join(chat, 'attachments/id/letter');
  await expect(writeInside(workspace, target, DATA)).rejects.toThrow('leads outside');
  link(outside, join(workspace.root, 'other'));
  const skills = replaceDirInside(workspace, join(workspace.root, 'other'), PARTS, FILES);
  await expect(skills).rejects.toThrow('leads outside');
  expect(readdirSync(outside)).toEqual(['precious']);
});

test.each<[string, string, (workspace: Workspace, chat: string, round: number) => Promise<void>]>([
  [
    'placing skills',
    '.agents',
    (workspace, chat) => replaceDirInside(workspace, chat, PARTS, FILES),
  ],
  ['removing them', '.agents', (workspace, chat) => replaceDirInside(workspace, chat, PARTS, [])],
  [
    'an attachment',
    'attachments',
    (workspace, chat, round) =>
      writeInside(workspace, join(chat, `attachments/${round}/letter`), DATA),
  ],
])('%s touches nothing outside while a link comes and goes', async (_, name, change) => {
  const { workspace, chat, outside } = workFolders();
  mkdirSync(join(outside, 'skills'));
  write(join(outside, 'skills/precious'));
  mkdirSync(join(chat, name));
  let done = 0;
  await whileSwapped(join(chat, name), outside, async () => {
    const end = Date.now() + DURATION_MS;
    for (let round = 0; Date.now() < end || done === 0; round += 1) {
      await change(workspace, chat, round).then(
        () => (done += 1),
        () => {},
      );
    }
  });
  expect(filesIn(outside)).toEqual(['precious', 'skills/precious']);
  expect(readdirSync(outside)).toEqual(['precious', 'skills']);
});

test('work folders on another disk get whole files all the same, unseen by agents', async context => {
  const { workspace, profile } = workFolders();
  using disk = otherDisk(profile);
  if (!disk) return context.skip();
  const root = join(profile, 'moved');
  mkdirSync(join(disk.path, 'work'));
  link(join(disk.path, 'work'), root);
  const target = join(root, 'chat/attachments/letter');
  await writeInside({ ...workspace, root }, target, DATA);
  expect(readFileSync(target, 'utf8')).toBe('new');
  expect(readdirSync(disk.path)).toEqual(['work']);

  const seen = writeInside({ ...workspace, root, isVisible: () => true }, target, DATA);
  await expect(seen).rejects.toThrow('unsafe-workspace-staging');
});

test('no agent can put its own folder in the place of the staging folder', async () => {
  const { workspace, chat } = workFolders();
  link(chat, workspace.staging);
  const written = writeInside(workspace, join(chat, 'letter'), DATA);
  await expect(written).rejects.toThrow('unsafe-workspace-staging');
});

function workFolders() {
  const profile = temporaryFolder();
  const [root, outside] = [join(profile, 'work'), join(profile, 'outside/skills')];
  const chat = join(root, 'chat');
  for (const folder of [chat, outside]) mkdirSync(folder, { recursive: true });
  write(join(outside, 'precious'));
  const workspace = { root, staging: join(profile, 'staging'), isVisible: () => false };
  return { profile, workspace, chat, outside };
}

/** The system's memory, on most machines; null where that is no disk of its own. */
function otherDisk(folder: string) {
  const memory = '/dev/shm';
  if (!existsSync(memory) || statSync(memory).dev === statSync(folder).dev) return null;
  return mkdtempDisposableSync(join(memory, 'tarn-verdal-'));
}

function write(path: string): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, 'old');
}

function link(target: string, path: string): void {
  mkdirSync(dirname(path), { recursive: true });
  symlinkSync(target, path);
}

function filesIn(folder: string): readonly string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => !entry.isDirectory())
    .map(entry => join(entry.parentPath, entry.name).slice(folder.length + 1))
    .toSorted();
}
