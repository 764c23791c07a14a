import { spawnSync } from 'node:child_process';
import { join } from 'node:path';

/**
 * Tests that open windows need the pages as they are now, however the tests were started. When the
 * build fails only those tests do.
 */
export function setup(): void {
  spawnSync(process.execPath, [join(import.meta.dirname, '../../../scripts/build.ts')], {
    stdio: 'inherit',
  });
}
