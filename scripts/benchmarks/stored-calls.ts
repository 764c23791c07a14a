import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { activeProfileDir } from '../../src/main/services/account/profiles.ts';
import { createAppProfile } from '../../test/support/application/app-profile.ts';
import { callRecord, transcript } from '../../test/support/records/calls.ts';
import type { Benchmark } from './benchmark.ts';
import { startsBeside } from './start.ts';

const CALLS = 500;
/** Those of about half an hour. */
const PHRASES = new Array<string>(600).fill('me: one two three four five six seven eight');

/** Meant to take at most 1.05 times the reference. */
export const startWithCalls: Benchmark = {
  name: `npm start with ${CALLS} stored calls`,
  reference: 'the same without calls',
  async measure(display) {
    await using alone = await createAppProfile();
    await using burdened = await createAppProfile();
    // The first sign-in decides which folder is the profile's.
    await (await burdened.start({ display }))[Symbol.asyncDispose]();
    addCalls(activeProfileDir(burdened.dataDir));
    return await startsBeside(alone, burdened, display);
  },
};

function addCalls(profile: string): void {
  const segments = transcript(...PHRASES);
  for (let number = 0; number < CALLS; number += 1) {
    const call = callRecord({ status: 'ready', segments });
    const folder = join(profile, 'transcription/calls', call.id);
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'call.json'), JSON.stringify(call));
  }
}
