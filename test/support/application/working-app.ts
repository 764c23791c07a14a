import { onTestFinished } from 'vitest';
import type { ModelScript } from '../../../stand-ins/router/script.ts';
import { type RealDesktop, startRealDesktop } from '../desktop/real-desktop.ts';
import { type AppProfile, type AppProfileOptions, createAppProfile } from './app-profile.ts';

/** The real application with agents that can work, for as long as the running test lasts. */
export async function workingApp(script?: ModelScript): Promise<AppProfile> {
  const profile = await createAppProfile(script && { script });
  onTestFinished(() => profile[Symbol.asyncDispose]());
  return profile;
}

/** The same as an ordinary user meets it: on a real screen, where `app.hands` has its keys and pointer. */
export async function appOnDesktop(
  script?: ModelScript,
  options: AppProfileOptions = {},
): Promise<AppProfile & { readonly desktop: RealDesktop }> {
  const desktop = await startRealDesktop();
  onTestFinished(() => desktop[Symbol.asyncDispose]());
  const profile = await createAppProfile({ ...options, ...(script && { script }) }, desktop);
  onTestFinished(() => profile[Symbol.asyncDispose]());
  return { ...profile, desktop };
}
