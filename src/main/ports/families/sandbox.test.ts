import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { testPlatform } from '../../../../test/support/test-platform.ts';
import type { StreamEvent } from '../../../domain/ports/port-events.ts';
import type { MessageBoxOptions } from '../../../shell/shell.ts';
import { createCore } from '../../core/create-core.ts';
import { hostAccessOperation } from '../validators/host-access-operation.ts';

test('what the user picks reaches the agent, but not the application’s own data', async () => {
  const picks = temporaryFolder();
  const files = Array.from({ length: 40 }, (_, index) => join(picks, `${index}.txt`));
  for (const file of files) writeFileSync(file, 'x');
  const notices: MessageBoxOptions[] = [];
  let picked: readonly string[] = files;
  const { core, folder } = await coreOf({
    openDialog: async () => picked,
    async messageBox(notice) {
      notices.push(notice);
      return 0;
    },
  });
  const batch = await core.dispatch('sandbox.pickFilesBatch', [false]);
  expect(batch).toMatchObject({ attachments: { length: 32 }, total: 40 });

  picked = [picks];
  expect(await core.dispatch('sandbox.pickFolder', [])).toBe(picks);
  picked = [folder];
  expect(await core.dispatch('sandbox.pickFolder', [])).toBeNull();
  expect(notices).toHaveLength(1);
  picked = [];
  expect(await core.dispatch('sandbox.pickFolder', [])).toBeNull();
  expect(await core.dispatch('folders.list', [])).toEqual([picks]);
});

test('the windows follow the environment, and the engine gets a fresh start', async () => {
  const events: StreamEvent[] = [];
  const { core, folder } = await coreOf({
    appPath: process.cwd(),
    emit: event => events.push(event),
  });
  mkdirSync(join(folder, 'runtime-config'));
  await core.dispatch('sandbox.reinstallHarness', []);
  await core.dispatch('sandbox.recreate', []);
  expect(await core.dispatch('sandbox.state', [])).toEqual({ kind: 'idle' });
  const shown = events.flatMap(event => (event.port === 'sandbox' ? [event.state] : []));
  expect(shown).toContainEqual(expect.objectContaining({ kind: 'preparing' }));
  expect(shown.at(-1)).toEqual({ kind: 'idle' });
});

test.each([
  ['defaults', true],
  ['defaults:request', true],
  ['chat:chat_1', true],
  ['chat:chat_1:request:2', true],
  ['create:request', true],
  ['chat:chat_1:', false],
  ['create', false],
  ['defaults:', false],
  ['other:request', false],
  [['defaults'], false],
])('the operation %j may be confirmed: %s', (operation, accepted) => {
  const parse = () => hostAccessOperation(operation);
  if (accepted) expect(parse()).toBe(operation);
  else expect(parse).toThrow();
});

async function coreOf(platform: Parameters<typeof testPlatform>[0]) {
  const { platform: whole, folder } = testPlatform(platform);
  const core = await createCore(whole);
  onTestFinished(() => core.shutdown());
  return { core, folder };
}
