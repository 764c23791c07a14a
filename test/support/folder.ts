import { mkdtempDisposableSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** With `using` it goes with the block that asked for it. */
export function temporaryFolder() {
  return mkdtempDisposableSync(join(tmpdir(), 'tarn-verdal-'));
}
