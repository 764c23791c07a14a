import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { AttachmentRegistry } from '../services/attachments/attachment-registry.ts';
import { setLogConsole } from '../services/log/log.ts';
import { attachmentInput } from './attachment-input.ts';

setLogConsole(false);
const pasted = (size: number) => ({ name: 'a.png', bytes: new Uint8Array(size) });

test('files on disk come first, then what was pasted; one that fails is lost alone', async () => {
  const folder = temporaryFolder();
  const file = join(folder, 'notes.txt');
  writeFileSync(file, 'text');
  let closing = false;
  const attachments = new AttachmentRegistry(join(folder, 'attachments'));
  const attachFiles = attachmentInput({ attachments, closing: () => closing });
  const items = [pasted(0), pasted(3), { path: folder }, { path: file }];
  expect(await attachFiles(items)).toMatchObject([
    { name: 'notes.txt', kind: 'file', size: 4 },
    { name: 'a.png', kind: 'image', size: 3 },
  ]);

  rmSync(join(folder, 'attachments'), { recursive: true });
  writeFileSync(join(folder, 'attachments'), 'no folder');
  expect(await attachFiles(items)).toMatchObject([{ name: 'notes.txt' }]);
  await expect(attachFiles([pasted(3)])).rejects.toThrow('EEXIST');

  const late = attachFiles(items);
  closing = true;
  await expect(late).rejects.toThrow('application-closing');
  await expect(attachFiles([])).rejects.toThrow('application-closing');
});
