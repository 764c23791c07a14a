import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { onTestFinished } from 'vitest';
import { Store } from '../../../src/main/services/store/store.ts';
import { temporaryFolder } from '../temporary-folder.ts';

/** The store of a new profile, and a second connection that sees what lies on the disk. */
export function openedStore() {
  const folder = temporaryFolder();
  const store = new Store(folder);
  const database = new DatabaseSync(join(folder, 'verdal.sqlite'));
  onTestFinished(() => {
    database.close();
    store.close();
  });
  return { store, database };
}
