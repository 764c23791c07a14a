import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { type AppProfile, createAppProfile } from '../../test/support/application/app-profile.ts';
import type { Benchmark } from './benchmark.ts';
import { startsBeside } from './start.ts';

const SERVERS = 32;

/** Meant to take at most 1.05 times the reference. */
export const startWithServers: Benchmark = {
  name: `npm start with ${SERVERS} servers that never answer`,
  reference: 'the same without servers',
  async measure(display) {
    await using alone = await createAppProfile();
    await using burdened = await createAppProfile();
    // Takes every connection and says nothing.
    const silent = createServer().listen(0, '127.0.0.1');
    await once(silent, 'listening');
    await addServers(burdened, display, (silent.address() as AddressInfo).port);
    const samples = await startsBeside(alone, burdened, display);
    silent.close();
    return samples;
  },
};

async function addServers(profile: AppProfile, display: string, port: number): Promise<void> {
  await using app = await profile.start({ display });
  const address = `http://127.0.0.1:${port}`;
  const server = { address, username: 'ann', password: 'password', kind: 'supervisor' };
  for (let number = 1; number <= SERVERS; number += 1) {
    app.call('remote.add', { ...server, name: `Server ${number}` }).catch(() => {});
  }
  for (;;) {
    const saved = await app.call('remote.list');
    if (Array.isArray(saved) && saved.length === SERVERS) return;
    await pause(100);
  }
}
