import { mkdirSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { chat } from '../../../../../test/support/records/chat-records.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { resendableAttachments } from './resendable-attachments.ts';

test('only files that still lie in the folders of the task go again, as they are now', async () => {
  const place = temporaryFolder();
  const [work, project, elsewhere] = [
    join(place, 'work'),
    join(place, 'project'),
    join(place, 'elsewhere'),
  ];
  for (const folder of [work, project, elsewhere]) mkdirSync(folder);
  const png = Buffer.from('89504e470d0a1a0a', 'hex');
  const files = {
    'text.png': join(work, 'text.png'),
    'picture.txt': join(project, 'picture.txt'),
    'moved.txt': join(project, 'moved.txt'),
    'secret.txt': join(work, 'secret.txt'),
  };
  writeFileSync(files['text.png'], 'no picture');
  writeFileSync(files['picture.txt'], png);
  writeFileSync(files['moved.txt'], 'moved');
  renameSync(files['moved.txt'], join(elsewhere, 'moved.txt'));
  writeFileSync(join(elsewhere, 'secret.txt'), 'secret');
  symlinkSync(join(elsewhere, 'secret.txt'), files['secret.txt']);

  const task = chat('chat');
  const settings = { ...task.settings, folders: [{ path: project, mode: 'rw' as const }] };
  const sent = Object.entries(files).map(([name, path]) => ({
    ...{ id: name, name, path, size: 1 },
    kind: 'file' as const,
  }));
  const without = { id: 'none', name: 'none', kind: 'file', size: 1, path: null } as const;
  const again = await resendableAttachments(work, { ...task, settings }, [...sent, without]);
  expect(again.map(({ name, kind, size }) => [name, kind, size])).toEqual([
    ['text.png', 'file', 10],
    ['picture.txt', 'image', png.length],
  ]);
});
