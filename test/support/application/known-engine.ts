/**
 * Hands what is known of the engine's program to every test file and every application of a run:
 * each would otherwise read its 200 MB again. A program that was written since is read all the same.
 */
import { stat } from 'node:fs/promises';
import { join, relative, resolve } from 'node:path';
import { knownDigests, programState } from '../../../src/main/services/opencode/program-digest.ts';

interface KnownProgram {
  /** From the project's folder, of which an ordinary user may have a copy made of links. */
  readonly path: string;
  readonly writing: string;
  readonly sha256: string;
}

const root = resolve(import.meta.dirname, '../../..');

/** Only tests have it: the application itself believes no variable about its programs. */
const { TARN_VERDAL_TEST_DIGESTS } = process.env;
if (TARN_VERDAL_TEST_DIGESTS) {
  const known: readonly KnownProgram[] = JSON.parse(TARN_VERDAL_TEST_DIGESTS);
  for (const { path, writing, sha256 } of known) {
    const program = join(root, path);
    // Every new link to it changes its state, too.
    const state = await programState(program).catch(() => null);
    if (state !== null && writing === (await lastWriting(program))) {
      knownDigests.set(program, { state, sha256 });
    }
  }
}

async function lastWriting(program: string): Promise<string> {
  const { dev, ino, size, mtimeNs } = await stat(program, { bigint: true });
  return [dev, ino, size, mtimeNs].join();
}

/** Once for each run. */
export async function setup(): Promise<void> {
  const { resolveHostOpencode } = await import(
    '../../../src/main/services/opencode/engine-program.ts'
  );
  await resolveHostOpencode({ packaged: false, resourcesPath: root, appRoot: root });
  const known = [...knownDigests].map(async ([program, { sha256 }]) => ({
    path: relative(root, program),
    writing: await lastWriting(program),
    sha256,
  }));
  process.env.TARN_VERDAL_TEST_DIGESTS = JSON.stringify(await Promise.all(known));
}
