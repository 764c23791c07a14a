import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { parseAttachmentsNote } from '../../../../domain/chats/attachments-note.ts';
import { AttachmentRegistry } from '../../attachments/attachment-registry.ts';
import { MODEL } from '../../opencode/config/fixtures/config-input.ts';
import { GuestDriver } from './fixtures/guest-driver.ts';
import { preparedAgent } from './fixtures/prepared-agent.ts';

const PNG = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1');

test('the agent can read what the user attached, and sees the images', async () => {
  const profile = temporaryFolder();
  const { prompt, env, log } = preparedAgent(profile, openedStore().store);
  const granted = join(profile, 'granted');
  mkdirSync(granted);
  await env.driver.start([{ hostPath: granted, guestPath: '', mode: 'ro' }], env.network, {
    cpu: 1,
    memoryMb: 1,
    diskGb: 1,
  });
  const path = (name: string) => join(profile, name);
  writeFileSync(path('granted/report.txt'), 'report');
  writeFileSync(path('photo.png'), PNG);
  writeFileSync(path('fake.png'), 'no image');
  writeFileSync(path('replaced.png'), PNG);
  const registry = new AttachmentRegistry(path('attachments'));
  const refs = await registry.fromPaths(
    ['granted/report.txt', 'photo.png', 'fake.png', 'replaced.png'].map(path),
  );
  writeFileSync(path('other'), PNG);
  renameSync(path('other'), path('replaced.png'));
  const attachments = refs.map(({ id }) => registry.resolve(id)).filter(found => found !== null);

  const directory = await prompt.directoryOf(env, 'chat');
  const seeing = { ...MODEL, images: true };
  const { images, note } = await prompt.attachmentParts(env.driver, directory, attachments, seeing);
  expect(images).toEqual([
    {
      type: 'file',
      mime: 'image/png',
      filename: 'photo.png',
      url: `data:image/png;base64,${PNG.toString('base64')}`,
    },
  ]);
  const noted = parseAttachmentsNote(note?.text ?? '') ?? [];
  expect(noted.map(({ name, where }) => where && [name, readFileSync(where, 'latin1')])).toEqual([
    ['report.txt', 'report'],
    ['photo.png', PNG.toString('latin1')],
    ['fake.png', 'no image'],
    null,
  ]);
  expect(noted[0]?.where).toBe(path('granted/report.txt'));
  expect(noted[1]?.where?.startsWith(join(directory, 'attachments/'))).toBe(true);
  expect(log).toEqual(['attachment replaced.png: attachment-changed-after-selection']);

  const blind = await prompt.attachmentParts(env.driver, directory, attachments, MODEL);
  expect(blind.images).toEqual([]);
  expect(await prompt.attachmentParts(env.driver, directory, [], seeing)).toEqual({
    images: [],
    note: null,
  });
});

test('files reach a sandbox of its own whole, or the agent learns that they did not', async () => {
  const guest = temporaryFolder();
  const { prompt, env, log } = preparedAgent(temporaryFolder(), openedStore().store, {
    driver: () => new GuestDriver(guest),
  });
  const data = Buffer.alloc(3_000_000, 'abc');
  const attachment = {
    name: 'big "$(id)".bin',
    kind: 'file',
    size: data.length,
    path: '',
    data,
  } as const;
  const place = async (directory: string) => {
    const { note } = await prompt.attachmentParts(env.driver, directory, [attachment], null);
    return parseAttachmentsNote(note?.text ?? '')?.[0]?.where ?? null;
  };
  const where = await place('/work/chat');
  expect(readFileSync(join(guest, where ?? '')).equals(data)).toBe(true);

  mkdirSync(join(guest, 'work/full'));
  writeFileSync(join(guest, 'work/full/attachments'), '');
  expect(await place('/work/full')).toBeNull();
  expect(log).toEqual([
    expect.stringMatching(/copy into the sandbox failed \(exit 1\): mkdir.*; retrying$/),
    expect.stringMatching(/copy into the sandbox failed \(exit 1\): mkdir.*directory$/),
  ]);
});
