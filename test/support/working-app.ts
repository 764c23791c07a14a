import { onTestFinished } from 'vitest';
import type { ModelScript } from '../../stand-ins/router/script.ts';
import { type AppProfile, createAppProfile } from './app-profile.ts';

/** The real application with agents that can work, for as long as the running test lasts. */
export async function workingApp(script?: ModelScript): Promise<AppProfile> {
  const profile = await createAppProfile(script && { script });
  onTestFinished(() => profile[Symbol.asyncDispose]());
  return profile;
}
