import { activeProfileDir } from '../services/account/profiles.ts';

let opened: { readonly machine: string; readonly profile: string } | undefined;

/** The profile folder of this run: another account's profile opens with the next start. */
export function openedProfile(machine: string): string {
  if (opened?.machine !== machine) opened = { machine, profile: activeProfileDir(machine) };
  return opened.profile;
}
