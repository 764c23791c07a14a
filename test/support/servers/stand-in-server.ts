import { onTestFinished } from 'vitest';
import {
  type StandInServer,
  type StandInServerOptions,
  startStandInServer,
} from '../../../stand-ins/server/start.ts';
import { temporaryFolder } from '../temporary-folder.ts';

/** A server of the user's own, which lasts as long as the running test. */
export async function startTestServer(
  options: Partial<StandInServerOptions> = {},
): Promise<StandInServer> {
  const server = await startStandInServer({ folder: temporaryFolder(), ...options });
  onTestFinished(() => server[Symbol.asyncDispose]());
  return server;
}
