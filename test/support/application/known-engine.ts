/**
 * Hands what is known of the engine's program to every test file and every application of a run:
 * each would otherwise read its 200 MB again. A program that has changed since is read all the same.
 */
import { resolve } from 'node:path';
import { knownDigests } from '../../../src/main/services/opencode/program-digest.ts';

/** Only tests have it: the application itself believes no variable about its programs. */
const { TARN_VERDAL_TEST_DIGESTS } = process.env;
if (TARN_VERDAL_TEST_DIGESTS) {
  for (const [program, known] of JSON.parse(TARN_VERDAL_TEST_DIGESTS)) {
    knownDigests.set(program, known);
  }
}

/** Once for each run. */
export async function setup(): Promise<void> {
  const { resolveHostOpencode } = await import(
    '../../../src/main/services/opencode/engine-program.ts'
  );
  const appRoot = resolve(import.meta.dirname, '../../..');
  await resolveHostOpencode({ packaged: false, resourcesPath: appRoot, appRoot });
  process.env.TARN_VERDAL_TEST_DIGESTS = JSON.stringify([...knownDigests]);
}
