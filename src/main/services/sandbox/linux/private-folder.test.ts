import { chmodSync, mkdirSync, statSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { privateBridgeDirectory } from './private-folder.ts';

test('sockets lie in the runtime folder of the user only where nobody else gets', async () => {
  const [runtime, tmp] = [temporaryFolder(), temporaryFolder()];
  const find = (uid?: number) =>
    privateBridgeDirectory('name', { XDG_RUNTIME_DIR: runtime }, tmp, uid ?? process.getuid?.());
  chmodSync(runtime, 0o755);
  expect(await find()).toMatchObject({ temporary: true, dir: expect.stringContaining(tmp) });
  chmodSync(runtime, 0o700);
  expect(await find(12345)).toMatchObject({ temporary: true });
  const own = { temporary: false, dir: join(runtime, 'tarn-verdal/name') };
  expect(await find()).toEqual(own);
  expect(await find()).toEqual(own);
  expect(statSync(own.dir).mode & 0o777).toBe(0o700);

  mkdirSync(join(runtime, 'elsewhere'));
  symlinkSync('../elsewhere', join(runtime, 'tarn-verdal/linked'));
  const env = { XDG_RUNTIME_DIR: runtime };
  expect(await privateBridgeDirectory('linked', env, tmp)).toMatchObject({ temporary: true });
});
