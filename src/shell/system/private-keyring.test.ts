import { join } from 'node:path';
import { expect, test } from 'vitest';
import { killInTheMidst } from '../../../test/support/killed-process.ts';
import { PATIENCE_MS } from '../../../test/support/patience.ts';
import { processesWith, stillRunning } from '../../../test/support/processes.ts';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { startPrivateKeyring } from './private-keyring.ts';

test('a private keyring ends with its process, even when that is killed, and starts again', async () => {
  // Too deep for the path of a socket.
  const folder = join(temporaryFolder(), 'deep'.repeat(25));
  const mark = `XDG_DATA_HOME=${folder}`;
  const program = `
    import { startPrivateKeyring } from ${JSON.stringify(import.meta.resolve('./private-keyring.ts'))};
    console.log((await startPrivateKeyring(${JSON.stringify(folder)})).bus);
  `;
  await killInTheMidst(program, () => expect(processesWith(mark)).toHaveLength(1));
  expect(await stillRunning(mark, PATIENCE_MS)).toEqual([]);
  const next = await startPrivateKeyring(folder);
  await next.stop();
});
