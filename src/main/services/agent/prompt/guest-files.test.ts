import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { HostDriver } from '../../sandbox/host-driver.ts';
import type { ChildHandle } from '../../sandbox/sandbox-driver.ts';
import { copyThroughStdin } from './guest-files.ts';

test('a copy that hangs is ended', async () => {
  const driver = new HostDriver(temporaryFolder());
  const children: ChildHandle[] = [];
  const hanging = {
    async spawn() {
      const child = await driver.spawn({ command: ['sleep', '60'], stdin: 'pipe' });
      children.push(child);
      return child;
    },
  };
  const copy = copyThroughStdin(hanging, '/file', Buffer.alloc(1_000_000), 100);
  await expect(copy).rejects.toThrow('copy into the sandbox timed out');
  expect(await children[0]?.exited).toBeNull();
});
