import { hash } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { mkdir, open, readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { LocalTransferService } from '../../src/main/services/servers/transfers/local-transfer-service.ts';
import { Store } from '../../src/main/services/store/store.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const FOLDERS = 100;
const FILES_EACH = 100;
const RUNS = 3;

/** Meant to take at most 1.5 times as long as the reference. */
export const folderCopy: Benchmark = {
  name: 'copy of a folder of 10,000 files for a server',
  reference: 'read, hash, write and flush one after another',
  async measure() {
    using place = disposableFolder();
    const [folder, profile, staging, copies] = ['folder', 'profile', 'staging', 'copies'].map(
      name => join(place.path, name),
    ) as [string, string, string, string];
    fill(folder);
    const store = new Store(profile);
    const transfers = new LocalTransferService(store, staging);
    const samples: Sample[] = [];
    for (let run = 0; run < RUNS; run += 1) {
      const { id } = await transfers.grant('server', 'project', folder);
      const ours = await timeOf(() => transfers.snapshot(id));
      await transfers.discardSnapshot(id);
      const reference = await timeOf(() => copyPlainly(folder, copies));
      await rm(copies, { recursive: true });
      samples.push({ ours, reference });
    }
    store.close();
    return samples;
  },
};

function fill(folder: string): void {
  for (let number = 0; number < FOLDERS; number += 1) {
    const inner = join(folder, `part-${number % 10}`, `${number}`);
    mkdirSync(inner, { recursive: true });
    for (let file = 0; file < FILES_EACH; file += 1) {
      const line = `export const value = '${number} ${file}';\n`;
      writeFileSync(join(inner, `${file}.ts`), line.repeat(1 + ((number * file) % 200)));
    }
  }
}

async function copyPlainly(folder: string, copies: string): Promise<void> {
  await mkdir(copies);
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    const content = await readFile(join(entry.parentPath, entry.name));
    await using copy = await open(join(copies, hash('sha256', content)), 'w');
    await copy.writeFile(content);
    await copy.sync();
  }
}
