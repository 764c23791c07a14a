import { mkdtempDisposableSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** A new folder among the temporary files. With `using` it goes with the block that asked for it. */
export function disposableFolder() {
  return mkdtempDisposableSync(join(tmpdir(), 'tarn-verdal-'));
}
