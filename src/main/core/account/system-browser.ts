import { developmentSwitches } from '../../development-switches.ts';
import type { ShellPlatform } from '../shell-platform.ts';

/** Opens addresses in the system's browser; a development run can ask for none. */
export function systemBrowser(
  platform: Pick<ShellPlatform, 'packaged' | 'openExternal'>,
): (url: string) => Promise<void> {
  const { noBrowser } = developmentSwitches(process.env, platform.packaged);
  if (noBrowser) return async () => {};
  return url =>
    platform.openExternal(url).catch((error: unknown) => {
      // For whoever started us in a terminal. The log is kept and passed on, and must not hold it.
      if (!platform.packaged)
        console.log(`No browser has opened. Open this address in one: ${url}`);
      throw error;
    });
}
